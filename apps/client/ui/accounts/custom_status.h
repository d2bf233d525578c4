#pragma once

#include "app/app.h"
#include "toolkit/fwd.h"

// The dialog for the user's custom status, which others read beside their name.
namespace ui::accounts {

void edit_custom_status(App&);
void draw_custom_status(App&, toolkit::Context&);

}
