#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

// "More" on a profile.
namespace ui::profile::user_menu {

void toggle(App&, const discord::model::User&, std::optional<discord::model::Snowflake> guild,
            const toolkit::Rect& button);

}
