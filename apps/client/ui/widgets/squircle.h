#pragma once

#include <string_view>

#include "ui/widgets/names.h"

// A square whose sides run into their corners without a break: the shape of server icons.
namespace ui {

void paint_squircle(Painter&, const Rect&, Colour);
bool paint_squircle_image(Ui&, const Rect&, std::string_view address);  // false: not loaded, nothing painted

}
