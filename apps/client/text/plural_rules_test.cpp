/*
 * Checks that each locale on offer can be used for plurals and for large numbers, and then
 * compares the plural forms of chosen languages with a table. The first test changes the language
 * of the whole program, the second passes it as an argument.
 */
#include <doctest/doctest.h>

#include "text/format/number_texts.h"
#include "text/i18n.h"
#include "text/locales.h"
#include "text/plural_rules.h"

TEST_CASE("every language has its way to count and to write numbers") {
  for (const i18n::Locale& locale : i18n::LOCALES) {
    CAPTURE(locale.english_name);
    i18n::set_language(locale.code);
    // Takes the part before the dash, "en" of "en-US"; a code without a dash is taken whole. A
    // language without a rule would trip the assert in plural_category.
    CHECK_FALSE(i18n::plural_category(locale.code.substr(0, locale.code.find('-')), 2).empty());
    // More than four bytes means that something separates the thousands.
    CHECK(format::thousands(1000).size() > 4);
  }
  // The setting outlasts this test, so English is set again for those that follow.
  i18n::set_language("en-US");
}

// The counts lie where rules part: 21 against 11 and 111, or 0 in French against 0 in Spanish.
TEST_CASE("plural rules: the categories of each language") {
  struct Case {
    std::string_view language;
    uint64_t count;
    std::string_view category;
  };
  constexpr Case CASES[] = {
      {"en", 1, "one"},          {"en", 0, "other"},  {"en", 2, "other"},  {"ja", 1, "other"},
      {"de", 1, "one"},          {"ru", 1, "one"},    {"ru", 21, "one"},   {"ru", 2, "few"},
      {"ru", 22, "few"},         {"ru", 5, "many"},   {"ru", 11, "many"},  {"ru", 12, "many"},
      {"ru", 111, "many"},       {"pl", 21, "many"},  {"pl", 22, "few"},   {"hr", 21, "one"},
      {"hr", 5, "other"},        {"cs", 4, "few"},    {"cs", 5, "other"},  {"lt", 11, "other"},
      {"lt", 21, "one"},         {"lt", 22, "few"},   {"lt", 30, "other"}, {"ro", 0, "few"},
      {"ro", 119, "few"},        {"ro", 20, "other"}, {"fr", 0, "one"},    {"fr", 2, "other"},
      {"fr", 1'000'000, "many"}, {"pt", 0, "one"},    {"es", 0, "other"},  {"es", 1, "one"},
      {"it", 2'000'000, "many"}, {"hi", 0, "one"},    {"hi", 2, "other"},
  };
  for (const auto& [language, count, category] : CASES) {
    CAPTURE(language);
    CAPTURE(count);
    CHECK(i18n::plural_category(language, count) == category);
  }
}
