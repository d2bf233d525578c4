/*
 * Picks the plural form for a whole number. Languages that count alike share a function, RULES
 * ties each language code to one, and plural_category looks up the code and calls what it finds.
 * The small predicates above them hold the exceptions for numbers such as 11 to 14.
 */
#include "text/plural_rules.h"

#include <algorithm>
#include <array>
#include <cassert>

namespace i18n {
namespace {

constexpr bool within(uint64_t n, uint64_t first, uint64_t last) {
  return first <= n && n <= last;
}

// True for 21 and 101, but not for 11 or 111, whose last two digits are 11.
constexpr bool ends_in_one(uint64_t n) {
  return n % 10 == 1 && n % 100 != 11;
}

// True for 22 and 104, but not for 12 to 14 or 112.
constexpr bool ends_in_two_to_four(uint64_t n) {
  return within(n % 10, 2, 4) && !within(n % 100, 12, 14);
}

// Zero is a multiple of a million too; without the first test, Spanish and Italian would call it
// "many".
constexpr bool whole_millions(uint64_t n) {
  return n != 0 && n % 1'000'000 == 0;
}

std::string_view never_changes(uint64_t) {
  return "other";
}

std::string_view one_or_more(uint64_t n) {
  return n == 1 ? "one" : "other";
}

std::string_view up_to_one_or_more(uint64_t n) {
  return n <= 1 ? "one" : "other";
}

std::string_view east_slavic(uint64_t n) {
  return ends_in_one(n) ? "one" : ends_in_two_to_four(n) ? "few" : "many";
}

// Unlike in the East Slavic rule, 21 is "many" here: "one" is for 1 alone.
std::string_view polish(uint64_t n) {
  return n == 1 ? "one" : ends_in_two_to_four(n) ? "few" : "many";
}

std::string_view croatian(uint64_t n) {
  return ends_in_one(n) ? "one" : ends_in_two_to_four(n) ? "few" : "other";
}

std::string_view czech(uint64_t n) {
  return n == 1 ? "one" : within(n, 2, 4) ? "few" : "other";
}

// The teens go first, since 11 and 12 would otherwise pass as "one" and "few" by their last digit.
// 10 and 30 end in 0 and give "other".
std::string_view lithuanian(uint64_t n) {
  if (within(n % 100, 11, 19)) return "other";
  return n % 10 == 1 ? "one" : n % 10 >= 2 ? "few" : "other";
}

// 119 is "few" because of its last two digits, while 20 and 100 are "other".
std::string_view romanian(uint64_t n) {
  return n == 1 ? "one" : n == 0 || within(n % 100, 1, 19) ? "few" : "other";
}

std::string_view french_portuguese(uint64_t n) {
  return n <= 1 ? "one" : whole_millions(n) ? "many" : "other";
}

std::string_view spanish_italian(uint64_t n) {
  return n == 1 ? "one" : whole_millions(n) ? "many" : "other";
}

struct Rule {
  std::string_view language;
  std::string_view (*category)(uint64_t);
};

constexpr auto RULES = std::to_array<Rule>({
    {"ja", never_changes},
    {"ko", never_changes},
    {"zh", never_changes},
    {"th", never_changes},
    {"vi", never_changes},
    {"id", never_changes},
    {"ru", east_slavic},
    {"uk", east_slavic},
    {"pl", polish},
    {"hr", croatian},
    {"cs", czech},
    {"lt", lithuanian},
    {"ro", romanian},
    {"fr", french_portuguese},
    {"pt", french_portuguese},
    {"es", spanish_italian},
    {"it", spanish_italian},
    {"hi", up_to_one_or_more},
    {"bg", one_or_more},
    {"da", one_or_more},
    {"de", one_or_more},
    {"el", one_or_more},
    {"en", one_or_more},
    {"fi", one_or_more},
    {"hu", one_or_more},
    {"nl", one_or_more},
    {"no", one_or_more},
    {"sv", one_or_more},
    {"tr", one_or_more},
});

}

// The language must be in RULES and is compared whole, so "pt" is found but "pt-BR" isn't. Each
// new language needs an entry there.
std::string_view plural_category(std::string_view language, uint64_t count) {
  const auto rule = std::ranges::find(RULES, language, &Rule::language);
  assert(rule != RULES.end());
  return rule->category(count);
}

}
