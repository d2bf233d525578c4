#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json/value.h"
#include "discord/model/snowflake.h"

namespace discord::model {

// A game that somebody played lately, or music that they listened to.
struct RecentActivity {
  std::optional<Snowflake> id, game;
  bool is_music = false;
  std::string title, artist, picture;
  std::string track, album, artist_page;  // addresses; empty: none
  json::Value traits;
};

struct RecentActivities {
  std::vector<RecentActivity> entries;
};

// By the service's numbers.
enum class ActivityTrait : uint64_t {
  FirstTime = 1,
  Duration = 2,
  Returned = 5,
  Marathon = 6,
  Streak = 8,
  Trending = 9
};
const json::Value* find_trait(const RecentActivity&, ActivityTrait);  // null: the activity lacks this trait

bool read(json::Reader&, RecentActivities&);  // entries of other kinds are left out

}
