#pragma once

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/fwd.h"

namespace ui::profile {

// Beside direct messages: whom one writes with.
void draw_dm_panel(App&, toolkit::Ui&, const discord::model::User&);

}
