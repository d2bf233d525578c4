#pragma once

#include "ui/profile/sections/activity_card.h"

namespace ui::profile {

bool is_shared_music(const Activity&);  // others may listen along

// "Listen Along" below shared music, unless it is the user's own.
void draw_listen_along(App&, Ui&, const Activity&, const ActivityLook&);

void follow_listening(App&, Context&);  // in every frame: to their next track, until they stop

}
