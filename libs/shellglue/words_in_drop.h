#pragma once

#include <string>
#include <string_view>

namespace shellglue {

// The text that was let go over the window, or of a list the addresses of what is no file.
std::string words_in_drop(std::string_view content, bool is_list);

}
