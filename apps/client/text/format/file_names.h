#pragma once

#include <string>
#include <string_view>

namespace format {

// A name that somebody gave to a file, as it may be shown.
std::string file_name(std::string_view name);
std::string file_name_in(std::string_view address);

}
