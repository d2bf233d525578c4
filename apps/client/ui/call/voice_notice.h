#pragma once

#include "app/app.h"

namespace ui::call {

// The bar at the window's top that offers to rejoin the call in which the program last ended.
bool draw_voice_notice(App&, toolkit::Context&);  // false: there is none

}
