/*
 * Tells whether a word could belong to a language, by comparing the script of each character with
 * those that ICU lists for the language. An empty word passes.
 */
#include "base/text/scripts.h"

#include <algorithm>
#include <array>
#include <span>

#include <unicode/uscript.h>

#include "base/text/utf8.h"

namespace text {

bool is_written_in(std::string_view word, const std::string& language) {
  std::array<UScriptCode, 8> codes{};
  UErrorCode error = U_ZERO_ERROR;
  const int32_t count = uscript_getCode(language.c_str(), codes.data(), int32_t(codes.size()), &error);
  // A language whose scripts can't be told rules nothing out.
  if (U_FAILURE(error)) return true;
  const std::span scripts = std::span(codes).first(size_t(count));
  while (!word.empty()) {
    const auto c = UChar32(take_character(word));
    UErrorCode unknown = U_ZERO_ERROR;
    const UScriptCode own = uscript_getScript(c, &unknown);
    // Digits, punctuation and accents belong to no single script, so they fit every language.
    const bool is_shared = own == USCRIPT_COMMON || own == USCRIPT_INHERITED;
    // uscript_hasScript also accepts a character that several scripts use, if one of them is
    // listed.
    if (!is_shared && std::ranges::none_of(scripts, [c](UScriptCode each) { return uscript_hasScript(c, each); }))
      return false;
  }
  return true;
}

}
