#pragma once

#include "toolkit/fwd.h"

// Settings that the interface takes over from the desktop, once, before its first frame.
namespace style {

// TALVERNO_TEXT_AA in the environment ("gray", "rgb", "bgr") wins over the desktop's setting.
void apply_text_antialiasing();

void apply_wheel_scroll_speed(toolkit::Context&);

}
