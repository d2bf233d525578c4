#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Ui;
}

// A voice or stage channel in the middle of the window: its call, with its chat beside it.
namespace ui::call {

bool is_shown(App&);
void draw_call_view(App&, toolkit::Ui&);  // fills the region

void open_chat(App&, discord::model::Snowflake channel);  // without joining

}
