#pragma once

#include "app/app.h"

// A watched stream, or the video in the spotlight, over the whole screen.
namespace ui::call {

bool is_full_screen(App&);
void toggle_spotlight_full_screen(App&);
void draw_full_screen(App&, toolkit::Context&);

}
