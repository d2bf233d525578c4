/*
 * Cuts UTF-8 text between characters. The first two functions return views, so the given text must
 * outlive them; shortened() returns a copy.
 */
#include "base/text/shorten.h"

#include <cstdint>

#include "base/text/utf8.h"

namespace text {

std::string_view first_characters(std::string_view text, size_t count) {
  std::string_view rest = text;
  while (count-- > 0 && !rest.empty()) take_character(rest);
  return text.substr(0, text.size() - rest.size());
}

std::string_view first_bytes(std::string_view text, size_t most) {
  // Past this line text[most] exists, so the loop may read it. For "é" and 1 it steps back to 0.
  if (text.size() <= most) return text;
  while (most > 0 && (uint8_t(text[most]) & 0xC0) == 0x80) --most;
  return text.substr(0, most);
}

std::string shortened(std::string_view text, size_t count) {
  const std::string_view start = first_characters(text, count);
  return std::string(start) + (start.size() < text.size() ? "…" : "");
}

}
