#pragma once

#include "app/app.h"
#include "discord/model/emoji.h"
#include "ui/widgets/names.h"

// Who reacted to a message, and with what.
namespace ui::chat {

// Opens on the tab of that emoji, or on the first tab if there is no emoji or nobody reacts with it any more.
void open_reactions_list(App&, Snowflake channel, Snowflake message, const ReactionEmoji& = {});
bool is_reactions_list_open(App&);
void draw_reactions_list(App&, Context&);  // a frame piece

std::string reaction_picture(const ReactionEmoji&, uint32_t size);  // its address; empty: it has none

}
