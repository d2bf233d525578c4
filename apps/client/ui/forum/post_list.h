#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::forum {

// The cards as a list or a gallery, and below them what is loading or failed. Stands inside a scroll area.
void draw_post_list(App&, Ui&, const Channel& forum);

// Whoever opened a post by keyboard finds the focus on its card when they come back. False: nobody did.
bool return_focus_to_post(App&, const Channel& forum);

}
