#pragma once

#include <string>
#include <string_view>

namespace markdown {

// For previews, in which nothing can be clicked open: "[SPOILER]" stands in the place of each.
std::string without_spoilers(std::string_view text);

// Where the next "||" begins or ends a spoiler; in code it means "or".
size_t find_spoiler_bars(std::string_view text, size_t from);

}
