#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// What a right click on a conversation opens.
namespace ui::sidebar::dm_menu {

void open(App&, discord::model::Snowflake channel, toolkit::Vec2 at);
bool is_pinned(const store::Store&, discord::model::Snowflake channel);  // above the others

}
