#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// The line above a reply: whom it answers, and what. Answers where it stands.
Rect draw_reply_preview(App&, Ui&, const Message&);

}
