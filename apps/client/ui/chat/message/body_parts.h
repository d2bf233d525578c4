#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// What stands below a message's text, in this order. Each draws nothing when the message has nothing of its kind.
namespace ui::chat {

void draw_attachments(App&, Ui&, const Message&);
void draw_stickers(App&, Ui&, const Message&);
void draw_poll(App&, Ui&, const Message&);
void draw_embeds(App&, Ui&, const Message&);
void draw_components(App&, Ui&, const Message&);
void draw_interaction_notices(App&, Ui&, const Message&);

}
