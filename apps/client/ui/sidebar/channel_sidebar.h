#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::sidebar {

// The column beside the rail: a server's channels, the favourites or the conversations. Fills the region.
void draw_channel_sidebar(App&, toolkit::Ui&);

}
