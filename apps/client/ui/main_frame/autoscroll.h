#pragma once

#include "app/app.h"

namespace toolkit {
struct RawInput;
}

// A press of the middle button sets a mark; from then on the area under it scrolls, the faster the further the pointer
// is away, until the next click.
namespace ui::main_frame::autoscroll {

void filter_input(App&, toolkit::RawInput&);  // before the frame: while it scrolls, nobody else sees the pointer move
void step(App&, toolkit::Context&);           // before anything is drawn
void finish_frame(App&, toolkit::Context&);   // after all of it

}
