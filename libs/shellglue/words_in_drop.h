#pragma once

#include <string>
#include <string_view>

namespace shellglue {

// Returns the text that was dropped on the window; from a list, only the addresses that aren't files.
std::string words_in_drop(std::string_view content, bool is_list);

}
