/*
 * Detects text that runs from the right, and adds or removes the Unicode signs that isolate a
 * direction.
 */
#include "base/text/directions.h"

#include <algorithm>
#include <cstdint>

#include "base/text/strings.h"

namespace text {

// In UTF-8 these bytes only occur as the first of two, for U+05C0 to U+07FF.
bool runs_from_right(std::string_view text) {
  return std::ranges::any_of(text, [](char byte) { return uint8_t(byte) >= 0xD7 && uint8_t(byte) <= 0xDF; });
}

std::string isolated(std::string_view text) {
  // Isolates already in the text are removed first, since a stray U+2069 would end this one early.
  return "\u2068" + without_isolates(text) + "\u2069";
}

std::string without_isolates(std::string_view text) {
  return keep(text, [](char32_t c) { return c < 0x2066 || c > 0x2069; });
}

}
