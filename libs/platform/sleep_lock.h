#pragma once

#include <memory>
#include <string_view>

namespace sleep_lock {

// For as long as the result is kept, the computer doesn't fall asleep by itself. The desktop may show its user why.
std::shared_ptr<void> hold(std::string_view why);

}
