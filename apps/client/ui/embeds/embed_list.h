#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/embeds/embed_groups.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// The embed's address stands in a spoiler of the text that nobody has clicked open.
bool is_covered(App&, const Message&, const EmbedGroup&);

// Pictures, films and cards of what a message links to or an application says, one below the other.
void draw_embeds(App&, Ui&, const Message&);

}
