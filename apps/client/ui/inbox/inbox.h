#pragma once

#include "app/app.h"
#include "toolkit/types.h"

// The newest messages that mention the user, in a popout below a button of the title bar.
namespace ui::inbox {

void toggle(App&, const toolkit::Rect& button);
bool is_open(App&);
void draw(App&, toolkit::Context&);

}
