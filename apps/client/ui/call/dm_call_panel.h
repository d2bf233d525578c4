#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::call {

// At the region's top, while a call runs in that conversation.
void draw_dm_call_panel(App&, toolkit::Ui&, const discord::model::Channel&);

}
