#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/json/table.h"
#include "discord/model/user.h"

namespace discord::model {

// An invite in the list of a guild or a channel.
struct ActiveInvite {
  struct Target {
    Snowflake id;
    std::string name;  // at the time the list was loaded
    static const json::Table table;
  };

  std::string code;
  std::optional<User> inviter;
  Target channel;
  uint32_t uses = 0;
  uint32_t max_uses = 0;   // 0: no limit
  std::string expires_at;  // empty: never
  static const json::Table table;
};

}
