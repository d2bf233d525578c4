#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_poll_result(App&, Ui&, const Message&);  // says that a poll has closed, and the result

}
