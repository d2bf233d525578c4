#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// What a message says about itself: on its way, failed, edited, gone.
namespace ui::chat {

void draw_upload_line(Ui&, const Message&);
void draw_status_line(Ui&, const Message&, bool is_edited);  // only what holds
void draw_system_line(App&, Ui&, const Message&);            // the sentence, its author's name a link, and the time
void draw_message_time(Ui&, const Message&);                 // at the end of such a line

}
