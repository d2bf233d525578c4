/*
 * Declares the function that paints the app's logo in one colour.
 */
#pragma once

#include "ui/widgets/names.h"

namespace ui {

void paint_app_logo(Ui&, const Rect&, Colour);

}
