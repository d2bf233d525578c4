#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// Below the messages: the message box, or the reason why there is none.
void draw_footer(App&, toolkit::Ui&, const discord::model::Channel&);

}
