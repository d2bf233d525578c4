#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace ui::compose_tools {

// Picks the day and time at which the next message will be sent.
void open_schedule_dialog(App&, discord::model::Snowflake channel);
void draw_schedule_dialog(App&, toolkit::Context&);  // a frame piece

}
