#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// What the service's automatic moderation has done. True: the notice was drawn, and nothing else of the message is
// shown.
bool draw_automod_notice(App&, Ui&, const Message&);

}
