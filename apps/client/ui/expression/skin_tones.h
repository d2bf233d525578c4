#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::expression {

inline constexpr float SKIN_TONE_BUTTON = 38;

// A button with a sample, which opens a column of all tones. Draw it last, since the column covers what is below the
// button.
void draw_skin_tones(App&, Ui&, const Rect& button, Id);

}
