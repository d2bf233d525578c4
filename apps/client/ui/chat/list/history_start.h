#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// Above the first message with a person: who that is, and what the user shares with them.
void draw_conversation_start(App&, Ui&, const Channel&);

}
