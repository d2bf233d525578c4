#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// What the service's automatic moderation did. True: drawn, and the message shows nothing else.
bool draw_automod_notice(App&, Ui&, const Message&);

}
