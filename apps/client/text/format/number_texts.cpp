#include "text/format/number_texts.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "text/i18n.h"

namespace format {
namespace {

constexpr double KILOBYTE = 1024, MEGABYTE = 1024 * KILOBYTE;

struct Sign {
  std::string_view currency, sign;
};
constexpr Sign SIGNS[] = {{"USD", "$"}, {"EUR", "€"}, {"GBP", "£"}};

}

std::string file_size(uint64_t bytes) {
  if (double(bytes) < KILOBYTE) return i18n::translate_format("{n} bytes", {{"n", bytes}});
  if (double(bytes) < MEGABYTE)
    return i18n::translate_format("{n} KB", {{"n", fmt::format("{:.1f}", double(bytes) / KILOBYTE)}});
  return i18n::translate_format("{n} MB", {{"n", fmt::format("{:.1f}", double(bytes) / MEGABYTE)}});
}

std::string thousands(uint64_t count) {
  std::string text = std::to_string(count);
  for (size_t at = text.size(); at > 3;) text.insert(at -= 3, 1, ',');
  return text;
}

std::string price(uint64_t hundredths, std::string_view currency) {
  const std::string code = text::upper(currency);
  const std::string amount = fmt::format("{}.{:02}", hundredths / 100, hundredths % 100);
  const auto sign = std::ranges::find(SIGNS, code, &Sign::currency);
  return sign == std::end(SIGNS) ? amount + " " + code : std::string(sign->sign) + amount;
}

}
