#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Ui;
}

// The form that starts a thread with its first message, at the window's right edge.
namespace ui::chat::new_thread {

void open(App&, discord::model::Snowflake channel);
bool is_open(App&);  // for the channel that the user is looking at
void draw(App&, toolkit::Ui&);

}
