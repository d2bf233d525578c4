#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// What a message has beside its words: files, stickers, a poll, previews of links, an application's controls. Of a
// stranger's request they are only counted until one accepts it.
void draw_cards(App&, Ui&, const Message&);

void draw_attachment_count(Ui&, const Message&, float size);

}
