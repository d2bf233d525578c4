#pragma once

#include "app/app.h"
#include "discord/model/channel.h"

namespace toolkit {
class Ui;
}

namespace ui::group_dm {

// Everybody in a group conversation. Fills the region.
void draw_members_panel(App&, toolkit::Ui&, const discord::model::Channel& group);

}
