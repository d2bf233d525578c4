#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "app/app.h"
#include "base/json/value.h"
#include "discord/model/user.h"

// What routes::search_members answers.
namespace ui::guild_pages {

struct FoundMember {
  discord::model::User user;
  std::string nick;
  std::vector<discord::model::Snowflake> roles;
  std::optional<int64_t> joined_ms;
  std::string invite_code;              // the one that they came by
  std::optional<uint64_t> join_source;  // by the service's numbers
};

std::vector<FoundMember> found_members(const json::Value& answer);  // without those that name no user

// Takes out who has left, and tells how many: the service still finds them for a while.
size_t drop_removed(app::App&, discord::model::Snowflake guild, std::vector<FoundMember>&);

}
