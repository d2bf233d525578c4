#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

namespace ui::profile {

// The one popout about a person: whose it is and where it stands.
struct UserPopout {
  std::optional<discord::model::User> user;  // none: closed
  std::optional<discord::model::Snowflake> guild;
  toolkit::Vec2 at;
};

void toggle_user_popout(App&, const discord::model::User&, std::optional<discord::model::Snowflake> guild,
                        toolkit::Vec2 at);

}
