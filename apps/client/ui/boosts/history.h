#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "app/app.h"
#include "discord/commerce/boosts.h"
#include "ui/widgets/names.h"

// Who boosted a server, and whose boost ends.
namespace ui::boosts {

struct Booster {
  User user;
  enum State : uint8_t { Active, EndingSoon, Ended } state = Active;
  int64_t time = 0;  // of the event that the row shows, in Unix milliseconds
  int64_t ending_at = 0;
};

struct BoostHistory {
  std::vector<Booster> boosters;   // the newest first
  uint32_t persistent_boosts = 0;  // boosts without an end
  bool current_user_boosting = false;
};

BoostHistory read_boosters(std::span<const discord::commerce::GuildBoost>, const store::Store&, int64_t now);
void request_boosters(App&, Snowflake guild, const BoostHistory&);  // for their nicknames and colours

void draw_boost_history(App&, Ui&, Snowflake guild, const BoostHistory&);

}
