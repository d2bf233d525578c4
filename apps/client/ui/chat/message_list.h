#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// The channel's messages, with their scroll bar. Fills the region.
void draw_message_list(App&, toolkit::Ui&, const discord::model::Channel&);

}
