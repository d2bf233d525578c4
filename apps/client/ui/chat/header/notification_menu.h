#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// How loud the open channel is, below its bell in the header.
namespace ui::chat::notification_menu {

void toggle(App&, discord::model::Snowflake channel, const toolkit::Rect& bell);
bool is_open(App&);

}
