#pragma once

#include <optional>

#include "app/wishes/wish.h"

// What the core wants of the call, which stands above it.
namespace app::wishes {

struct LeaveCall {
  std::optional<Snowflake> only_in;  // a channel, or a guild
  void operator()(App&) const;
};

struct CarryCallOverReady {
  void operator()(App&) const;
};

}
