#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// Into a row: the channel's sign or the person's picture, its name, what the person does, the topic.
void draw_header_title(App&, toolkit::Ui&, const discord::model::Channel&);

}
