#pragma once

#include <string_view>

#include "base/result.h"

namespace platform {

Result<void> speak(std::string_view text, int rate);  // with the desktop's voice; rate: -10 slowest, 10 fastest

}
