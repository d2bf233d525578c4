#pragma once

#include "app/app.h"

namespace ui::composer {

// What is dragged over the window and dropped there comes into the message box as if it were pasted. Last of all frame
// pieces.
void draw_file_drop(App&, toolkit::Context&);

}
