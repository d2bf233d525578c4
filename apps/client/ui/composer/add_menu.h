#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// What the "+" of the message box offers.
namespace ui::composer {

void toggle_add_menu(App&, discord::model::Snowflake channel, const toolkit::Rect& button);
bool is_add_menu_open(App&);

}
