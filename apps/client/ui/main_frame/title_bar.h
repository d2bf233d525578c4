#pragma once

#include "app/app.h"

namespace ui::main_frame {

// The window has no frame of the system: this strip names the place one looks at, leads back and forth, moves the
// window and holds its buttons.
void draw_title_bar(App&, toolkit::Context&);

}
