#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// The state of a message: being sent, failed, edited, deleted.
namespace ui::chat {

void draw_upload_line(Ui&, const Message&);
void draw_status_line(Ui&, const Message&, bool is_edited);  // shows only what applies
void draw_system_line(App&, Ui&, const Message&);  // the sentence with the author's name as a link, and the time
void draw_message_time(Ui&, const Message&);       // at the end of such a line

}
