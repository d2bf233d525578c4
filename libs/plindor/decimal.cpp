#include "plindor/decimal.h"

#include <charconv>
#include <cmath>

namespace plindor {

std::optional<double> read_decimal(std::string_view text) {
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  double number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc{} || end != text.data() + text.size() || !std::isfinite(number)) return std::nullopt;
  return number;
}

std::string decimal_text(double number) {
  char digits[400];  // the longest double has 309 digits before the point, or 324 after it
  return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr};
}

}
