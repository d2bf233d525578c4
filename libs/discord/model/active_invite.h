#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "discord/model/user.h"

namespace discord::model {

// An invite in the list of a guild or a channel.
struct ActiveInvite {
  struct Target {
    Snowflake id;
    std::string name;  // when the list was asked for
  };

  std::string code;
  std::optional<User> inviter;
  Target channel;
  uint32_t uses = 0;
  uint32_t max_uses = 0;   // 0: no limit
  std::string expires_at;  // empty: never
};

bool read(json::Reader&, ActiveInvite::Target&);
bool read(json::Reader&, ActiveInvite&);

}
