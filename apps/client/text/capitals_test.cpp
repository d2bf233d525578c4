/*
 * Sets a language, then compares a heading's capitals with the expected text. The language stays
 * set after each round, and en-US comes last.
 */
#include <doctest/doctest.h>

#include "text/capitals.h"
#include "text/i18n.h"

TEST_CASE("a heading takes the capitals of its language") {
  constexpr struct {
    std::string_view locale, text, capitals;
  } CASES[] = {{"tr", "İzinler ve ayarları", "İZİNLER VE AYARLARI"},
               {"el", "Ρόλοι", "ΡΟΛΟΙ"},
               {"en-US", "Permissions", "PERMISSIONS"}};
  for (const auto& [locale, text, capitals] : CASES) {
    i18n::set_language(locale);
    CHECK(i18n::in_capitals(text) == capitals);
  }
}
