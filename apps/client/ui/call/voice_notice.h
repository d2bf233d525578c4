#pragma once

#include "app/app.h"

namespace ui::call {

// The bar at the window's top that offers to go back to the call of the last run.
bool draw_voice_notice(App&, toolkit::Context&);  // false: there is none

}
