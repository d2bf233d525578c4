#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// Draws into a row from the right: a button for each thing that opens beside or over the channel.
void draw_header_toolbar(App&, toolkit::Ui&, const discord::model::Channel&);

}
