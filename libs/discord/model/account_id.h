#pragma once

#include <compare>
#include <string>

#include "discord/model/snowflake.h"

namespace discord::model {

// Account separation. Which account. Every server gives out its own ids, so at another one the same id is somebody
// else: whatever is kept for an account, in memory or on disk, goes by both.
struct AccountId {
  std::string server;  // its address, as server::normalised gives it
  Snowflake user;

  auto operator<=>(const AccountId&) const = default;
};

}
