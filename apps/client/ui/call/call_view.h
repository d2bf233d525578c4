#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Ui;
}

// What the middle of the window shows of a voice or stage channel: its call, and beside it its chat.
namespace ui::call {

bool is_shown(App&);
void draw_call_view(App&, toolkit::Ui&);  // fills the region

void open_chat(App&, discord::model::Snowflake channel);  // without joining

}
