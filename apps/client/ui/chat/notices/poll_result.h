#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_poll_result(App&, Ui&, const Message&);  // that a poll has closed, and how it went

}
