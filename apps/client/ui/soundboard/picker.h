#pragma once

#include "app/app.h"
#include "toolkit/types.h"

// The sounds that can be played into the call, above the button that opened them. It closes with the call.
namespace ui::soundboard {

void toggle_picker(App&, const toolkit::Rect& button);
bool is_picker_open(App&);
void draw_picker(App&, toolkit::Context&);

}
