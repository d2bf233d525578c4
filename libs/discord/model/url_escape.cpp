#include "discord/model/url_escape.h"

namespace discord::model {

std::string url_escape(std::string_view text, std::string_view kept) {
  constexpr char DIGITS[] = "0123456789ABCDEF";
  std::string escaped;
  for (const char c : text) {
    const bool letter_or_digit = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    if (letter_or_digit || kept.contains(c))
      escaped += c;
    else
      ((escaped += '%') += DIGITS[uint8_t(c) >> 4]) += DIGITS[uint8_t(c) & 15];
  }
  return escaped;
}

}
