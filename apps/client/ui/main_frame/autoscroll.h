#pragma once

#include "app/app.h"

namespace toolkit {
struct RawInput;
}

// A click with the middle button sets a mark. From then on the area under the mark scrolls until the next click, faster
// the further the pointer is from the mark.
namespace ui::main_frame::autoscroll {

void filter_input(App&, toolkit::RawInput&);  // before the frame: while it scrolls, nothing else sees the pointer move
void step(App&, toolkit::Context&);           // before anything is drawn
void finish_frame(App&, toolkit::Context&);   // after everything was drawn

}
