#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Context;
}

// Asks before a message is deleted, pinned or unpinned, and shows the message.
namespace ui::chat {

using discord::model::Snowflake;

// Doesn't ask if Shift is held.
void ask_to_delete(App&, Snowflake channel, Snowflake message);
void ask_to_pin(App&, Snowflake channel, Snowflake message, bool pinned);

void draw_confirm_dialog(App&, toolkit::Context&);

}
