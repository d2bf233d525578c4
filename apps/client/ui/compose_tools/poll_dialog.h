#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// The dialog "Create a Poll".
namespace ui::compose_tools {

void open_poll_dialog(App&, discord::model::Snowflake channel);
void draw_poll_dialog(App&, toolkit::Context&);  // a frame piece

}
