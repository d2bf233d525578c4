#pragma once

#include "app/app.h"

namespace ui::call {

// The dialog that shows the user's camera before anything of it is sent.
void draw_camera_preview(App&, toolkit::Context&);

}
