#pragma once

#include "app/app.h"

namespace ui::main_frame {

// The edges that resize the window if it has no frame from the system.
void watch_window_edges(App&, toolkit::Context&);

}
