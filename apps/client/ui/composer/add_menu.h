#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// The menu of the message box's "+" button.
namespace ui::composer {

void toggle_add_menu(App&, discord::model::Snowflake channel, const toolkit::Rect& button);
bool is_add_menu_open(App&);

}
