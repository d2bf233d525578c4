#pragma once

#include "app/app.h"

// Link checks. Every address that a frame wants to open passes here: only web addresses leave, and unknown sites after
// a question.
namespace ui::warnings {

void check_link(App&, toolkit::Context&);  // the last step of a frame: actions open links too
void draw_link_warning(App&, toolkit::Context&);

}
