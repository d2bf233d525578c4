#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Rows;
class Ui;
}

namespace ui::sidebar {

// A server's categories, channels and threads, and who talks in its voice channels.
void draw_guild_channel_list(App&, toolkit::Ui&, discord::model::Snowflake guild, toolkit::Rows&);

}
