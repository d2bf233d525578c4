#pragma once

#include <optional>

#include "app/wishes/wish.h"

// Wishes of the core for the call, which is a higher room.
namespace app::wishes {

struct LeaveCall {
  std::optional<Snowflake> only_in;  // a channel, or a guild
  void operator()(App&) const;
};

struct CarryCallOverReady {
  void operator()(App&) const;
};

}
