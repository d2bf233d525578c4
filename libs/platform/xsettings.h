#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

// The settings that a desktop publishes for the programs of an X server. Private to this library.
namespace xsettings {

using Numbers = std::map<std::string, int32_t>;

Numbers read_numbers(std::string_view property);  // of "_XSETTINGS_SETTINGS"; skips what can't be read

}
