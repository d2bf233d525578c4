#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// What a message contains besides its text: files, stickers, a poll, previews of links, an application's controls. In a
// message request from a stranger they are only counted until the user accepts it.
void draw_cards(App&, Ui&, const Message&);

void draw_attachment_count(Ui&, const Message&, float size);

}
