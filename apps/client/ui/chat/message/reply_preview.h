#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// The line above a reply: whom it answers, and what. Returns its place.
Rect draw_reply_preview(App&, Ui&, const Message&);

// Whom a reply answers, and what, as a screen reader says it.
std::string spoken_answered(App&, const Message& reply);

}
