#pragma once

#include "toolkit/fwd.h"

namespace ui {

// True: text that is painted after this in the layer is smoothed in grey. False: again as the desktop has chosen.
void set_text_grayscale(toolkit::Ui&, bool on);

}
