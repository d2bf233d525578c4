#pragma once

#include "app/app.h"
#include "toolkit/fwd.h"

// The dialog in which one writes what others read beside one's name.
namespace ui::accounts {

void edit_custom_status(App&);
void draw_custom_status(App&, toolkit::Context&);

}
