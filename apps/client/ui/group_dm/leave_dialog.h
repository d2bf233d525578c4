#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace ui::group_dm {

void ask_to_leave(App&, discord::model::Snowflake group);
void draw_leave_dialog(App&, toolkit::Context&);

}
