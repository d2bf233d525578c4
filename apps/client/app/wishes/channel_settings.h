#pragma once

#include <cstdint>

#include "app/wishes/wish.h"

namespace app::wishes {

struct OpenChannelSettings {
  // Parts of the first tab, to which a forum's checklist leads.
  enum Part : uint8_t { Top, Guidelines, Tags, DefaultReaction };

  Snowflake channel;
  const char* tab = "";  // "OVERVIEW", "PERMISSIONS", "INVITES"; none, or one that the user may not open: the first
  Part part = Top;
  void operator()(App&) const;
};

}
