#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

namespace ui::chat {

using discord::model::Snowflake;

void open_message_menu(App&, Snowflake channel, Snowflake message, toolkit::Vec2 at);
bool is_message_menu_open(App&);

}
