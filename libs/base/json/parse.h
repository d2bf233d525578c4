#pragma once

#include <string_view>

#include "base/json/reader.h"
#include "base/result.h"

namespace json {

// Reads the whole text with the record's read(). The error says what was found where.
template <class T> Result<T> parse_as(std::string_view text) {
  Reader reader(text);
  T value{};
  if (read(reader, value) && reader.finish()) return value;
  return std::unexpected(base::Error{reader.error()});
}

inline Result<Value> parse(std::string_view text) {
  return parse_as<Value>(text);
}

}
