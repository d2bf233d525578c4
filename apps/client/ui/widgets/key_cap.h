/*
 * Offers a key cap as a widget, or as mere painting at a given place.
 */
#pragma once

#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

Response key_cap(Ui&, std::string_view key);  // "CTRL", as on a keyboard
float key_cap_width(const Painter&, std::string_view key);
Rect paint_key_cap(Painter&, Vec2 left_top, std::string_view key);

}
