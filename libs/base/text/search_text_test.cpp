/*
 * Checks SearchText::is_in() with a table of typed texts and names. Most rows differ only in what
 * folding removes, while "мои", "か" and "की" show signs that must go on counting.
 */
#include <doctest/doctest.h>

#include "base/text/search_text.h"

TEST_CASE("names are found by their letters, however these are accented, pointed or wide") {
  const struct {
    const char *typed, *name;
    bool is_found;
  } cases[] = {
      {"jose", "José", true},
      {"JOSÉ", "jose", true},
      {"muller", "Müller", true},
      {"strasse", "Hauptstraße", true},
      {"nguyen", "Nguyễn", true},
      {"lodz", "Łódź", true},
      {"istanbul", "İSTANBUL", true},
      {"еж", "Ёж", true},
      {"мои", "Мой", false},
      {"か", "がく", false},
      {"カナ", "ｶﾅ", true},
      {"abc", "ＡＢＣ", true},
      {"שלום", "שָׁלוֹם", true},
      {"احمد", "أَحمد", true},
      {"한국", "한국어", true},
      {"하", "한국어", true},
      {"की", "का", false},
      {"", "anything", true},
      {"x", "", false},
  };
  for (const auto& [typed, name, is_found] : cases) {
    // Names the pair when a check fails, since all rows share one CHECK.
    INFO(std::string(typed), " in ", std::string(name));
    CHECK(text::SearchText(typed).is_in(name) == is_found);
  }
}
