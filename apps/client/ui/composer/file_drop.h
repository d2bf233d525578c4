#pragma once

#include "app/app.h"

namespace ui::composer {

// Files and text that are dropped on the window go to the message box as if they had been pasted. This is the last
// frame piece, so that everything else can take them first.
void draw_file_drop(App&, toolkit::Context&);

}
