#pragma once

#include "ui/widgets/names.h"

namespace ui {

// Three dots that light up one after the other, in place of the caption of a control that waits for its answer.
void paint_waiting_dots(Ui&, Vec2 center, Colour);

}
