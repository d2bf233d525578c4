/*
 * Folds typed text and names to the same plain form and compares the results as UTF-8 bytes.
 * folded() does the work: it evens out width and capitals, splits marks off, drops those the
 * script can spare and puts the rest together again. The constructor folds the typed text once,
 * while place_in() and is_spread_in() fold the name when they are called.
 */
#include "base/text/search_text.h"

#include <algorithm>

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/uscript.h>

#include "base/text/characters.h"
#include "base/text/utf8.h"

namespace text {
namespace {

// Whether the letter stays the same letter without the mark.
bool is_optional(char32_t mark, char32_t letter) {
  if (u_charType(UChar32(mark)) != U_NON_SPACING_MARK) return false;
  UErrorCode error = U_ZERO_ERROR;
  switch (uscript_getScript(UChar32(letter), &error)) {
  case USCRIPT_LATIN:
  case USCRIPT_GREEK:
  case USCRIPT_ARABIC:
  case USCRIPT_HEBREW:
    return true;
  default:
    return letter == U'\u0435' && mark == 0x308;  // "ё" is often written without its dots
  }
}

// Unicode doesn't separate the stroke from these letters, as it does with accents.
char32_t without_stroke(char32_t letter) {
  switch (letter) {
  case U'ø':
    return U'o';
  case U'ł':
    return U'l';
  case U'đ':
    return U'd';
  case U'ı':
    return U'i';
  default:
    return letter;
  }
}

// Splits Korean syllables into their signs, so that a half-typed syllable already finds the whole one.
icu::UnicodeString with_open_syllables(const icu::UnicodeString& letters, const icu::Normalizer2& part) {
  constexpr UChar32 FIRST = 0xAC00, LAST = 0xD7A3;
  icu::UnicodeString result, signs;
  for (int32_t i = 0; i < letters.length(); i = letters.moveIndex32(i, 1)) {
    const UChar32 c = letters.char32At(i);
    // The parts of "한" begin with those of "하", so the shorter syllable is found in it. Other
    // letters, such as "が", stay whole.
    if (c >= FIRST && c <= LAST && part.getDecomposition(c, signs))
      result.append(signs);
    else
      result.append(c);
  }
  return result;
}

std::string folded(std::string_view name) {
  if (std::ranges::all_of(name, [](char c) { return uint8_t(c) < 0x80; })) return lower(name);
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* fold = icu::Normalizer2::getNFKCCasefoldInstance(error);
  const icu::Normalizer2* part = icu::Normalizer2::getNFDInstance(error);
  if (U_FAILURE(error)) return lower(name);
  const auto given = icu::UnicodeString::fromUTF8(icu::StringPiece(name.data(), int32_t(name.size())));
  // Case folding comes first because it can bring new marks: "İ" becomes "i" with a dot, which the
  // loop below drops.
  const icu::UnicodeString parted = part->normalize(fold->normalize(given, error), error);
  if (U_FAILURE(error)) return lower(name);

  icu::UnicodeString letters;
  char32_t last = 0;
  for (int32_t i = 0; i < parted.length(); i = parted.moveIndex32(i, 1)) {
    const char32_t c = char32_t(parted.char32At(i));
    // `last` stays at the letter when a mark is dropped, so both marks of "ễ" are judged by "e".
    if (is_optional(c, last)) continue;
    letters.append(UChar32(without_stroke(c)));
    last = c;
  }
  // Marks that were kept rejoin their letter; otherwise "и" would match the first half of "й".
  const icu::UnicodeString composed = icu::Normalizer2::getNFCInstance(error)->normalize(letters, error);
  std::string result;
  return with_open_syllables(composed, *part).toUTF8String(result);
}

}

SearchText::SearchText(std::string_view typed) : letters_(folded(typed)) {}

size_t SearchText::place_in(std::string_view name) const {
  return empty() ? 0 : folded(name).find(letters_);
}

bool SearchText::is_spread_in(std::string_view name) const {
  const std::string all = folded(name);
  std::string_view rest = all, wanted = letters_;
  while (!wanted.empty()) {
    const char32_t next = take_character(wanted);
    // Takes the earliest match, which leaves the most letters for the rest. The name running out
    // means failure.
    for (char32_t c = take_character(rest); c != next; c = take_character(rest))
      if (c == NO_CHARACTER) return false;
  }
  return true;
}

}
