#include "ui/chat/message/body_parts.h"

namespace ui::chat {

void draw_attachments(App&, Ui&, const Message&) {}
void draw_stickers(App&, Ui&, const Message&) {}
void draw_poll(App&, Ui&, const Message&) {}
void draw_embeds(App&, Ui&, const Message&) {}
void draw_components(App&, Ui&, const Message&) {}
void draw_interaction_notices(App&, Ui&, const Message&) {}

}
