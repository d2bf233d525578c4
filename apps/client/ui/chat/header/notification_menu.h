#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// The open channel's notification settings, below the bell in its header.
namespace ui::chat::notification_menu {

void toggle(App&, discord::model::Snowflake channel, const toolkit::Rect& bell);
bool is_open(App&);

}
