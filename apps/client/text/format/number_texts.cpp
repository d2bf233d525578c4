#include "text/format/number_texts.h"

#include <algorithm>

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
constexpr Sign SIGNS[] = {{"USD", "$"}, {"EUR", "€"}, {"GBP", "£"}};

constexpr std::string_view NO_BREAK = "\u00a0";  // a space that keeps its line

enum class SignPlace : uint8_t { Before, BeforeApart, Behind };

struct Notation {
  std::string_view locales;
  std::string_view thousands, decimals;
  SignPlace sign = SignPlace::Before;
};
constexpr Notation NOTATIONS[] = {
    {"de es-ES it da el hr ro vi", ".", ",", SignPlace::Behind},
    {"fr cs pl ru uk bg fi no sv-SE hu lt", NO_BREAK, ",", SignPlace::Behind},
    {"nl pt-BR", ".", ",", SignPlace::BeforeApart},
    {"tr id", ".", ","},
};
constexpr Notation USUAL{"", ",", "."};

const Notation& notation() {
  const std::string_view locale = i18n::current_locale();
  const auto writes_so = [&](const Notation& each) {
    return std::ranges::any_of(text::split(each.locales, ' '), [&](std::string_view one) { return one == locale; });
  };
  const auto found = std::ranges::find_if(NOTATIONS, writes_so);
  return found == std::end(NOTATIONS) ? USUAL : *found;
}

}

std::string file_size(uint64_t bytes) {
  if (double(bytes) < KILOBYTE) return i18n::translate_format("{n} bytes", {{"n", bytes}});
  if (double(bytes) < MEGABYTE) return i18n::translate_format("{n} KB", {{"n", decimal(double(bytes) / KILOBYTE)}});
  return i18n::translate_format("{n} MB", {{"n", decimal(double(bytes) / MEGABYTE)}});
}

std::string decimal(double number) {
  std::string text = fmt::format("{:.1f}", number);
  text.replace(text.size() - 2, 1, notation().decimals);
  return text;
}

std::string thousands(uint64_t count) {
  std::string text = std::to_string(count);
  for (size_t at = text.size(); at > 3;) text.insert(at -= 3, notation().thousands);
  return text;
}

std::string price(uint64_t hundredths, std::string_view currency) {
  const std::string code = text::upper(currency);
  const Notation& written = notation();
  const std::string amount = fmt::format("{}{}{:02}", thousands(hundredths / 100), written.decimals, hundredths % 100);
  const auto sign = std::ranges::find(SIGNS, code, &Sign::currency);
  if (sign == std::end(SIGNS)) return amount + " " + code;
  switch (written.sign) {
  case SignPlace::Before:
    return std::string(sign->sign) + amount;
  case SignPlace::BeforeApart:
    return fmt::format("{}{}{}", sign->sign, NO_BREAK, amount);
  case SignPlace::Behind:
    return fmt::format("{}{}{}", amount, NO_BREAK, sign->sign);
  }
  return amount;
}

}
