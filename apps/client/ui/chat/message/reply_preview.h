#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// The line above a reply: whom it replies to, and to what message. Returns its rectangle.
Rect draw_reply_preview(App&, Ui&, const Message&);

// Whom a reply answers, and to what message, in words for a screen reader.
std::string spoken_answered(App&, const Message& reply);

}
