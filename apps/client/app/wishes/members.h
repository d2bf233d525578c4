#pragma once

#include "app/wishes/wish.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

namespace app::wishes {

struct OpenMemberMenu {
  Snowflake guild;
  discord::model::User user;
  toolkit::Vec2 at;
  void operator()(App&) const;
};

}
