#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// The strip above a channel: what it is, and the buttons for what can be opened beside it.
void draw_channel_header(App&, toolkit::Ui&, const discord::model::Channel&);

}
