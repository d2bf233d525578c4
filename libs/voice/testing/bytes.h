#pragma once

#include <string>
#include <string_view>

namespace voice::testing {

// "81 CE 0002": pairs of hexadecimal digits, with spaces where they help the reader.
inline std::string bytes(std::string_view hex) {
  std::string digits(hex), all;
  std::erase(digits, ' ');
  for (size_t at = 0; at < digits.size(); at += 2) all += char(std::stoi(digits.substr(at, 2), nullptr, 16));
  return all;
}

}
