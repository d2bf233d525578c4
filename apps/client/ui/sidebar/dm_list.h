#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Rows;
class Ui;
}

namespace ui::sidebar {

// Friends, then the conversations, the pinned ones first.
void draw_dm_list(App&, toolkit::Ui&, toolkit::Rows&);

void close_dm(App&, discord::model::Snowflake channel);  // it comes back with the next message

}
