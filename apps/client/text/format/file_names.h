#pragma once

#include <string>
#include <string_view>

namespace format {

// The name of somebody else's file, made safe to show.
std::string file_name(std::string_view name);
std::string file_name_in(std::string_view address);

}
