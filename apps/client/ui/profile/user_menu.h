#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

// "More" on a profile, and a right click on somebody in a group.
namespace ui::profile::user_menu {

void toggle(App&, const discord::model::User&, std::optional<discord::model::Snowflake> guild,
            const toolkit::Rect& button);

}
