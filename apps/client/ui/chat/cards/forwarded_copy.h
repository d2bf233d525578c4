#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_forwarded_copies(App&, Ui&, const Message&);  // only for a forwarded message

}
