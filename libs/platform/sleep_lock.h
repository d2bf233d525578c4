#pragma once

#include <memory>
#include <string_view>

namespace sleep_lock {

// As long as the result is kept, the computer doesn't go to sleep by itself. The desktop may show the user why.
std::shared_ptr<void> hold(std::string_view why);

}
