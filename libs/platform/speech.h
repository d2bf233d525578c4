#pragma once

#include <functional>
#include <string_view>

#include "base/result.h"

namespace platform {

// Speaks with the desktop's voice; rate: -10 slowest, 10 fastest. `failed` is called on another thread with the reason
// if nothing can be heard.
Result<void> speak(std::string_view text, int rate, std::function<void(const base::Error&)> failed);

}
