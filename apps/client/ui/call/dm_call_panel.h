#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::call {

// Takes the upper part of the region while a call runs in that conversation.
void draw_dm_call_panel(App&, toolkit::Ui&, const discord::model::Channel&);

}
