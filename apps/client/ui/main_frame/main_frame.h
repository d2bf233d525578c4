#pragma once

#include "app/app.h"

namespace ui::main_frame {

// The signed-in window below its title bar: server rail, channel sidebar, central area, own account's card.
void draw_main_frame(App&, toolkit::Context&);

}
