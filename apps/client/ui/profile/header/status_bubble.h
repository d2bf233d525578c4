#pragma once

#include "ui/profile/header/profile_banner.h"

namespace ui::profile {

// What somebody says about themselves, in a speech bubble beside their picture. One's own opens the editor.
void draw_status_bubble(App&, Ui&, const ShownPerson&, const BannerPlaces&);

}
