#pragma once

#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

// The picture in its own proportions, as large as the box allows; nothing while it loads, or without an address.
void paint_whole_image(Ui&, const Rect& box, std::string_view address, Colour tint = {255, 255, 255, 255},
                       Align2 = CENTER);

}
