#pragma once

#include <optional>

#include "app/wishes/wish.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

namespace app::wishes {

struct ToggleUserPopout {
  discord::model::User user;
  std::optional<Snowflake> guild;
  toolkit::Vec2 at;
  void operator()(App&) const;
};

struct OpenFullProfile {
  discord::model::User user;
  void operator()(App&) const;
};

struct ShareProfile {
  Snowflake user;
  void operator()(App&) const;
};

struct AskToRemoveFriend {
  Snowflake user;
  const char* where;  // as the service names the place the user is at
  void operator()(App&) const;
};

struct EditCustomStatus {
  void operator()(App&) const;
};

}
