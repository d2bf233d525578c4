#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/response.h"

namespace ui::sidebar {

// For a channel's or conversation's row. Once the pointer has rested on it, its messages load ahead of the click.
void open_on_click(App&, const toolkit::Response& row, discord::model::Snowflake channel, bool is_open);

}
