#pragma once

#include "ui/widgets/names.h"

namespace ui {

// What went wrong, shown where it happened. A screen reader speaks it when it appears.
Response error_line(Ui&, const Caption&, float size = 14);

}
