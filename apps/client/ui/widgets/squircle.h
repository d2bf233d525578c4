#pragma once

#include <string_view>

#include "ui/widgets/names.h"

// A square whose sides curve smoothly into its corners: the shape of server icons.
namespace ui {

void paint_squircle(Painter&, const Rect&, Colour);
bool paint_squircle_image(Ui&, const Rect&, std::string_view address);  // false: not loaded, nothing painted

}
