#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// What a right click on a server in the rail opens.
namespace ui::guild_menu {

void open(App&, discord::model::Snowflake guild, toolkit::Vec2 at);

}
