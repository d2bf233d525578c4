#include "base/text/utf8.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

namespace text {
namespace {

constexpr char32_t REPLACEMENT = 0xFFFD;

struct Sequence {
  char32_t character = REPLACEMENT;
  size_t size = 0;  // 0: bad
};

Sequence first_sequence(std::string_view text) {
  const uint8_t first = text[0];
  if (first < 0x80) return {first, 1};
  const size_t size = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  if (first < 0xC2 || first > 0xF4 || text.size() < size) return {};
  char32_t character = first & (0x7F >> size);
  for (size_t i = 1; i < size; ++i) {
    if ((uint8_t(text[i]) & 0xC0) != 0x80) return {};
    character = character << 6 | (uint8_t(text[i]) & 0x3F);
  }
  const bool too_long = (size == 3 && character < 0x800) || (size == 4 && character < 0x10000);
  const bool surrogate = character >= 0xD800 && character < 0xE000;
  if (too_long || surrogate || character > 0x10FFFF) return {};
  return {character, size};
}

}

size_t first_bad_utf8(std::string_view text) {
  size_t at = 0;
  while (at < text.size()) {
    uint64_t eight = ~uint64_t(0);
    if (text.size() - at >= 8) std::memcpy(&eight, text.data() + at, 8);
    const bool all_ascii = !(eight & 0x8080808080808080);
    const size_t size = all_ascii ? 8 : first_sequence(text.substr(at)).size;
    if (!size) return at;
    at += size;
  }
  return at;
}

void append_utf8(std::string& text, char32_t character) {
  if (character < 0x80) {
    text += char(character);
    return;
  }
  const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  constexpr uint8_t FIRST[]{0, 0xC0, 0xE0, 0xF0};
  text += char(FIRST[more] | character >> (6 * more));
  for (int i = more - 1; i >= 0; --i) text += char(0x80 | (character >> (6 * i) & 0x3F));
}

char32_t take_character(std::string_view& text) {
  if (text.empty()) return NO_CHARACTER;
  const auto [character, size] = first_sequence(text);
  text.remove_prefix(size ? size : 1);
  return character;
}

std::string make_utf8(std::string_view text) {
  std::string clean;
  clean.reserve(text.size());
  while (!text.empty()) append_utf8(clean, take_character(text));
  return clean;
}

}
