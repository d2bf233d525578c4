#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace text {

constexpr char32_t NO_CHARACTER = 0xFFFFFFFF;

// The place of the first byte that isn't UTF-8; the text's size when all of it is.
size_t first_bad_utf8(std::string_view);
inline bool is_utf8(std::string_view text) {
  return first_bad_utf8(text) == text.size();
}

void append_utf8(std::string&, char32_t);

// Removes the first character from the text and returns it; NO_CHARACTER if the text is empty. A bad byte counts as
// U+FFFD.
char32_t take_character(std::string_view&);

// The text with U+FFFD in place of what isn't UTF-8.
std::string make_utf8(std::string_view);

}
