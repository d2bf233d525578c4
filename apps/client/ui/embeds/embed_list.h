#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/embeds/embed_groups.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// True: the embed's address is in a spoiler of the text that hasn't been clicked open.
bool is_covered(App&, const Message&, const EmbedGroup&);

// Pictures, videos and cards for a message's links or from an application, one below the other.
void draw_embeds(App&, Ui&, const Message&);

}
