#pragma once

#include <string_view>

#include "base/json/value.h"

namespace json {

// For settings files, which people edit and full disks cut short. Valid JSON is read as usual. Of a damaged object, at
// any depth, the members that can still be read are kept.
Value salvage(std::string_view text);

}
