#pragma once

#include <string_view>

#include "base/json/value.h"

namespace json {

// For settings files, which people edit and disks cut short. Sound JSON is read as it is; of a damaged object the
// members that can still be read are kept, at any depth.
Value salvage(std::string_view text);

}
