#pragma once

#include "toolkit/fwd.h"

namespace ui {

// From here on in this layer's paint order text is grey, or again as the desktop has it.
void set_text_grayscale(toolkit::Ui&, bool on);

}
