#pragma once

#include "app/app.h"

namespace ui::composer {

// Files dragged over the window and dropped there go with the next message. Last of all frame pieces.
void draw_file_drop(App&, toolkit::Context&);

}
