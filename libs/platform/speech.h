#pragma once

#include <functional>
#include <string_view>

#include "base/result.h"

namespace platform {

// With the desktop's voice; rate: -10 slowest, 10 fastest. `failed` is told on another thread why nothing is heard.
Result<void> speak(std::string_view text, int rate, std::function<void(const base::Error&)> failed);

}
