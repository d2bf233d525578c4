#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// What a right click on a server's channel or category opens.
namespace ui::sidebar::channel_menu {

void open(App&, discord::model::Snowflake channel, toolkit::Vec2 at);

}
