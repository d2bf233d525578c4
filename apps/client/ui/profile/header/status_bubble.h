#pragma once

#include "ui/profile/header/profile_banner.h"

namespace ui::profile {

// Somebody's custom status, in a speech bubble beside their picture. The user's own one opens the editor.
void draw_status_bubble(App&, Ui&, const ShownPerson&, const BannerPlaces&);

}
