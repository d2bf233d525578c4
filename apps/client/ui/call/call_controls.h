#pragma once

#include "app/app.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::call {

// The row of buttons below the user's own call.
void draw_call_controls(App&, Ui&, const palette::Palette&, const Rect& bar, bool offers_invite = false);

}
