#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::composer {

// The message box of the open channel, as high as it needs to be.
void draw(App&, toolkit::Ui&, const discord::model::Channel&);

}
