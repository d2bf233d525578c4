#pragma once

#include "app/app.h"

namespace ui::shortcuts {

// Keys that work everywhere in the window. They act before anything is drawn, so no field sees them.
void run_global_shortcuts(App&, toolkit::Context&);

}
