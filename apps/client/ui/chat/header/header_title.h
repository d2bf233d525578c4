#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// Draws into a row: the channel's icon or the person's picture, the name, what the person is doing, the topic.
void draw_header_title(App&, toolkit::Ui&, const discord::model::Channel&);

}
