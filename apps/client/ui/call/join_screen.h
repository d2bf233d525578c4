#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::call {

// A voice channel that the user isn't in: who is there, and the way in.
void draw_join_screen(App&, Ui&, const Rect&, const Channel&);

}
