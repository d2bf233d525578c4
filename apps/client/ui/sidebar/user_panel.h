#pragma once

#include "app/app.h"
#include "toolkit/types.h"

// The card that floats over the lower end of rail and sidebar: the call, and the user's own account.
namespace ui::sidebar {

float user_panel_height(App&);  // rail and sidebar keep that much free; so does the window's frame
void draw_user_panel(App&, toolkit::Context&, const toolkit::Rect& card);

}
