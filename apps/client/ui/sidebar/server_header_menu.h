#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// The menu under the server's name at the top of its channels.
namespace ui::sidebar::server_header_menu {

bool is_open(App&);
void toggle(App&, discord::model::Snowflake guild, const toolkit::Rect& button, const toolkit::Rect& header);

}
