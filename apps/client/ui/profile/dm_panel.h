#pragma once

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/fwd.h"

namespace ui::profile {

// The panel beside direct messages, about the other person.
void draw_dm_panel(App&, toolkit::Ui&, const discord::model::User&);

}
