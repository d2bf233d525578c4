#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

bool is_being_edited(App&, const Message&);

// Shown in place of the message's text. Enter saves, Escape cancels; both end the edit after drawing.
void draw_inline_edit(App&, Ui&, const Message&);

}
