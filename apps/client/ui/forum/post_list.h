#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::forum {

// The cards as a list or a gallery, and below them what is loading or failed. Stands inside a scroll area.
void draw_post_list(App&, Ui&, const Channel& forum);

// Who opened a post by keyboard goes on at its card when they come back. False: nobody did.
bool focus_post_left_by(App&, const Channel& forum);

}
