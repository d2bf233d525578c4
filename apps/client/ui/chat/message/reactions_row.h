#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_reactions(App&, Ui&, const Message&);

// Adds the user's own reaction, or takes it back.
void react(App&, Snowflake channel, Snowflake message, const ReactionEmoji&);

}
