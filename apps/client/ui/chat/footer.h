#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// Below the messages: the composer, or why there is none.
void draw_footer(App&, toolkit::Ui&, const discord::model::Channel&);

}
