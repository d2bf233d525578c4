#pragma once

#include "app/app.h"

namespace ui::main_frame {

// The edges by which the window is resized when it has no frame of the system.
void watch_window_edges(App&, toolkit::Context&);

}
