#pragma once

#include "ui/widgets/names.h"

namespace ui {

// Three dots that light up one after the other, in place of a control's caption while it waits for an answer.
void paint_waiting_dots(Ui&, Vec2 center, Colour);

}
