#pragma once

#include <compare>
#include <string>

#include "discord/model/snowflake.h"

namespace discord::model {

// Identifies an account. Every server gives out its own ids, so the same id is somebody else on another server.
// Everything kept for an account, in memory or on disk, is kept by both.
struct AccountId {
  std::string server;  // its address, as server::normalised gives it
  Snowflake user;

  auto operator<=>(const AccountId&) const = default;
};

}
