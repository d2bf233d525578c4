#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/files.h"
#include "base/json/parse.h"
#include "base/json/value.h"

namespace voice::mls {

inline std::string from_hex(std::string_view digits) {
  std::string bytes;
  for (; digits.size() >= 2; digits.remove_prefix(2))
    bytes += char(std::stoi(std::string(digits.substr(0, 2)), {}, 16));
  return bytes;
}

inline std::string to_hex(std::string_view bytes) {
  std::string digits;
  for (const uint8_t byte : bytes) digits += fmt::format("{:02x}", byte);
  return digits;
}

inline std::string bytes_of(const json::Value& hex) {
  return from_hex(hex.text());
}

// A file of the MLS working group's test vectors. Null if they are missing, so that a loop over them does nothing.
inline json::Value vectors(const std::string& name) {
  const char* folder = std::getenv("TALVERNO_MLS_VECTORS");
  if (!folder) {
    MESSAGE("skipped: TALVERNO_MLS_VECTORS names no folder with ", name, ".json");
    return {};
  }
  return json::parse(files::read(files::Path(folder) / (name + ".json")).value()).value();
}

}
