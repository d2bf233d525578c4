#pragma once

#include <cstdint>

#include "ui/widgets/names.h"

// Colours are 0xRRGGBB. Both are as wide as the region, and answer true in the pass of a change.
namespace ui {

bool colour_picker(Ui&, Id, uint32_t& rgb);  // saturation and brightness above a strip of hues
bool hex_colour_field(Ui&, Id, uint32_t& rgb);

}
