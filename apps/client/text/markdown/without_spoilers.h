#pragma once

#include <string>
#include <string_view>

namespace markdown {

// For previews, in which spoilers can't be opened: replaces each by "[SPOILER]".
std::string without_spoilers(std::string_view text);

// The place of the next "||" that begins or ends a spoiler; in code, it means "or".
size_t find_spoiler_bars(std::string_view text, size_t from);

}
