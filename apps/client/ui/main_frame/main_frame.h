#pragma once

#include "app/app.h"

namespace ui::main_frame {

// The window below its title bar, once the user is signed in: server rail, channel sidebar, central area, and the
// user's account card.
void draw_main_frame(App&, toolkit::Context&);

}
