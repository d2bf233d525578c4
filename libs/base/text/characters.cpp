/*
 * Classifies characters and changes their case by ICU's tables, with short ways for ASCII in the
 * functions that gain from them. Texts are UTF-8, and case is changed in a UTF-16 copy.
 */
#include "base/text/characters.h"

#include <algorithm>

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include "base/text/utf8.h"

namespace text {
namespace {

template <class Change> std::string mapped(std::string_view text, Change change) {
  auto letters = icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), int32_t(text.size())));
  change(letters);
  std::string result;
  letters.toUTF8String(result);
  return result;
}

bool is_ascii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return uint8_t(c) < 0x80; });
}

}

bool is_white_space(char32_t character) {
  return character < 0x80 ? character == ' ' || (character >= 9 && character <= 13)
                          : u_hasBinaryProperty(UChar32(character), UCHAR_WHITE_SPACE);
}

// The mask covers all three kinds of number, so "½" and Roman numeral signs count as well as
// decimal digits.
bool is_letter_or_digit(char32_t character) {
  return u_hasBinaryProperty(UChar32(character), UCHAR_ALPHABETIC) ||
         (U_GET_GC_MASK(UChar32(character)) & U_GC_N_MASK) != 0;
}

// The root locale keeps the result the same for every user. Turkish rules, for instance, would
// turn "I" into a dotless "ı".
std::string lower(std::string_view text) {
  if (!is_ascii(text)) return mapped(text, [](auto& letters) { letters.toLower(icu::Locale::getRoot()); });
  std::string result(text);
  for (char& c : result) {
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  }
  return result;
}

std::string upper(std::string_view text) {
  return mapped(text, [](auto& letters) { letters.toUpper(icu::Locale::getRoot()); });
}

// The bytes that take_character removed from the rest are the first character. "ßa" becomes "SSa".
std::string upper_first(std::string_view text) {
  std::string_view rest = text;
  take_character(rest);
  return upper(text.substr(0, text.size() - rest.size())).append(rest);
}

std::string_view trim(std::string_view text) {
  // The text is shortened only after a character proved to be white space. For an empty text
  // take_character must give something else, or this would never end.
  for (std::string_view rest = text; is_white_space(take_character(rest)); text = rest) {
  }
  while (!text.empty()) {
    // Goes back over continuation bytes to the start of the last character, since white space such
    // as U+00A0 takes several bytes.
    size_t last = text.size() - 1;
    while (last > 0 && (uint8_t(text[last]) & 0xC0) == 0x80) --last;
    std::string_view character = text.substr(last);
    if (!is_white_space(take_character(character))) break;
    text = text.substr(0, last);
  }
  return text;
}

// Counts the bytes that start a character, so "wörld" has 5 in its 6 bytes. An accent that is a
// code point of its own counts separately.
size_t length(std::string_view text) {
  return size_t(std::ranges::count_if(text, [](char c) { return (uint8_t(c) & 0xC0) != 0x80; }));
}

}
