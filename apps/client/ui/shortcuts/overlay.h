#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// "Keyboard Combos": all shortcuts on one card.
namespace ui::shortcuts {

bool is_overlay_open(App&);
void toggle_overlay(App&);
void take_overlay_keys(App&, InputState&);  // Escape and the arrows, before anything behind the overlay sees them
void draw_overlay(App&, Context&);          // a frame piece

}
