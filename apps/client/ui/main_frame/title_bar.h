#pragma once

#include "app/app.h"

namespace ui::main_frame {

// The window has no frame from the system. This strip shows where the user is, has buttons to go back and forward,
// moves the window and holds its buttons.
void draw_title_bar(App&, toolkit::Context&);

}
