#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// A message in the lists of pins, mentions and search results: avatar, author line, text.
namespace ui::chat {

void draw_pinned_message(App&, Ui&, const Message&);  // in a card, with its attachments and previews
void draw_mention(App&, Ui&, const Message&);         // attachments are only counted
void draw_search_hit(App&, Ui&, const Message&);      // like a mention, but smaller

}
