#pragma once

#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

Response key_cap(Ui&, std::string_view key);  // "CTRL", as on a keyboard

}
