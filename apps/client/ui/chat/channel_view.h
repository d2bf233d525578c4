#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// A panel from a higher room, between the header and the messages: the call of a conversation.
using AboveMessages = void (*)(App&, toolkit::Ui&, const discord::model::Channel&);

// The open channel with everything around it, or a notice if none is open. Fills the region.
void draw_channel_view(App&, toolkit::Ui&, AboveMessages = nullptr);

}
