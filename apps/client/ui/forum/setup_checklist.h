#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::forum {

// "Get Started", for those who manage a new forum. Draws nothing for others, and after it was dismissed.
void draw_setup_checklist(App&, Ui&, const Channel& forum);

}
