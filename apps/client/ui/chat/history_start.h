#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "toolkit/fwd.h"

namespace ui::chat {

// Where direct messages with somebody begin: who they are, and what one may do about them.
void draw_conversation_start(App&, toolkit::Ui&, const discord::model::Channel&);

}
