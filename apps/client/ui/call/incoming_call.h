#pragma once

#include "app/app.h"

namespace ui::call {

// The card in the middle of the window while somebody rings, unless their conversation is open.
void draw_incoming_call(App&, toolkit::Context&);

}
