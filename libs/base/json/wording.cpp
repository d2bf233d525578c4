/*
 * Builds the phrases for error messages: a found value with its kind, or the name of an integer
 * type.
 */
#include "base/json/wording.h"

#include <charconv>

namespace json {
namespace {

std::string number_text(double number) {
  char digits[32];
  std::string text(digits, std::to_chars(digits, std::end(digits), number).ptr);
  // Shows that a real was found: 1 becomes 1.0. An exponent, inf or nan is recognised by its "e"
  // or "n" and left alone.
  if (text.find_first_of(".en") == text.npos) text += ".0";
  return text;
}

}

std::string describe(std::variant<uint64_t, int64_t, double> number) {
  if (const auto* real = std::get_if<double>(&number)) return "floating point `" + number_text(*real) + "`";
  const auto* below = std::get_if<int64_t>(&number);
  return "integer `" + (below ? std::to_string(*below) : std::to_string(std::get<uint64_t>(number))) + "`";
}

std::string describe(bool truth) {
  return truth ? "boolean `true`" : "boolean `false`";
}

std::string describe(std::string_view text) {
  std::string words = "string \"";
  for (const char c : text) {
    // The two strings match place by place.
    constexpr std::string_view SPECIAL = "\"\\\n\r\t", LETTERS = "\"\\nrt";
    if (const size_t place = SPECIAL.find(c); place != SPECIAL.npos)
      (words += '\\') += LETTERS[place];
    else if (uint8_t(c) < 0x20)
      words += "\\u{" + std::to_string(int(c)) + "}";
    else
      words += c;
  }
  return words + '"';
}

std::string type_name(char sign, uint64_t most) {
  // A signed type needs one bit more for its sign: 127 has 7 bits and gives i8, 255 has 8 and
  // gives u8.
  int bits = sign == 'i';
  for (; most; most >>= 1) ++bits;
  return sign + std::to_string(bits);
}

}
