/*
 * Writes numbers, file sizes and prices as the active language does. notation picks the row of
 * separators and the place of the currency sign anew at each call, so a change of language takes
 * effect at once. amount_text puts an amount together from thousands and the decimal mark, and
 * price adds the sign or the code.
 */
#include "text/format/number_texts.h"

#include <algorithm>
#include <cassert>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "text/i18n.h"

namespace format {
namespace {

constexpr double KILOBYTE = 1024, MEGABYTE = 1024 * KILOBYTE;

struct Sign {
  std::string_view currency, sign;
};
// Currencies that aren't here are shown with their code behind the amount, in any language.
constexpr Sign SIGNS[] = {{"USD", "$"}, {"EUR", "€"}, {"GBP", "£"}, {"JPY", "¥"}};

constexpr std::string_view NO_BREAK = "\u00a0";  // a space at which no line breaks

enum class SignPlace : uint8_t { Before, BeforeApart, Behind };

struct Notation {
  std::string_view locales;
  std::string_view thousands, decimals;
  SignPlace sign = SignPlace::Before;
};
// Locales are separated by single spaces and compared whole, so "es-ES" and "es-419" can stand in
// different rows. Rows that name no place put the sign directly before the amount.
constexpr Notation NOTATIONS[] = {
    {"de es-ES it da el hr ro vi", ".", ",", SignPlace::Behind},
    {"fr cs pl ru uk bg fi no sv-SE hu lt", NO_BREAK, ",", SignPlace::Behind},
    {"nl pt-BR", ".", ",", SignPlace::BeforeApart},
    {"tr id", ".", ","},
    {"en-US en-GB es-419 el hi ja ko th zh-CN zh-TW", ",", "."},
};

const Notation& notation() {
  const std::string_view locale = i18n::current_locale();
  const auto writes_so = [&](const Notation& each) {
    return std::ranges::any_of(text::split(each.locales, ' '), [&](std::string_view one) { return one == locale; });
  };
  const auto found = std::ranges::find_if(NOTATIONS, writes_so);
  // A locale that can be set needs a place in NOTATIONS, as there is no row to fall back on.
  assert(found != std::end(NOTATIONS));
  return *found;
}

std::string amount_text(const discord::commerce::Money& money) {
  // Ten to the 18th still fits into 64 bits; a larger exponent could overflow unit.
  constexpr uint32_t MOST_DECIMALS = 18;
  const uint32_t decimals = std::min(money.exponent, MOST_DECIMALS);
  uint64_t unit = 1;
  for (uint32_t i = 0; i < decimals; ++i) unit *= 10;
  const std::string whole = thousands(money.amount / unit);
  // The rest is padded to the full number of decimals: 1905 with exponent 2 is 19 and 5, written
  // "19.05" in English. Without the padding it would read "19.5".
  return decimals == 0 ? whole : fmt::format("{}{}{:0{}}", whole, notation().decimals, money.amount % unit, decimals);
}

}

std::string file_size(uint64_t bytes) {
  if (double(bytes) < KILOBYTE) return i18n::translate_format("{n} bytes", {{"n", bytes}});
  if (double(bytes) < MEGABYTE) return i18n::translate_format("{n} KB", {{"n", decimal(double(bytes) / KILOBYTE)}});
  // There is no larger unit, so 5 GB of 1024 MB each read "5120.0 MB" in English.
  return i18n::translate_format("{n} MB", {{"n", decimal(double(bytes) / MEGABYTE)}});
}

std::string decimal(double number) {
  std::string text = fmt::format("{:.1f}", number);
  // With one decimal the point is always second from the end. The mark is replaced by hand because
  // fmt writes a point in any language.
  text.replace(text.size() - 2, 1, notation().decimals);
  return text;
}

std::string thousands(uint64_t count) {
  std::string text = std::to_string(count);
  // Works from the back, so a separator never shifts the places still to come, even if it takes
  // several bytes. 1234567 is split at 4 and then at 1. Stopping at 3 keeps a separator from the
  // front.
  for (size_t at = text.size(); at > 3;) text.insert(at -= 3, notation().thousands);
  return text;
}

std::string price(const discord::commerce::Money& money) {
  const std::string code = text::upper(money.currency);
  if (code == "DISCORD_ORB") return i18n::translate_format("{n} Orbs", {{"n", amount_text(money)}});
  const auto sign = std::ranges::find(SIGNS, code, &Sign::currency);
  if (sign == std::end(SIGNS)) return amount_text(money) + " " + code;
  // 1999 EUR cents are "€19.99" in English, "€ 19,99" in Dutch and "19,99 €" in German. The space
  // is one that doesn't break, so sign and amount stay on one line.
  switch (notation().sign) {
  case SignPlace::Before:
    return std::string(sign->sign) + amount_text(money);
  case SignPlace::BeforeApart:
    return fmt::format("{}{}{}", sign->sign, NO_BREAK, amount_text(money));
  case SignPlace::Behind:
    return fmt::format("{}{}{}", amount_text(money), NO_BREAK, sign->sign);
  }
  // Reached by none of the three places; it only gives the function an end that returns.
  return {};
}

}
