#pragma once

#include "app/app.h"
#include "toolkit/fwd.h"

namespace ui::main_frame::toast_stack {

// The notices in the window's lower right corner, above everything else. They never get in the pointer's way.
void draw(app::App&, toolkit::Context&);

}
