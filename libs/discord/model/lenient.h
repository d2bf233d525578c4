#pragma once

#include <algorithm>
#include <optional>
#include <utility>

#include "base/json/record.h"

namespace discord::model {

// Reads a value, or leaves everything as it was if the value can't be read. A field that newer versions of the service
// send in another form must not cost us the rest of the record.
template <class T> bool take(json::Reader& reader, T& value) {
  json::Reader ahead = reader;
  T fresh{};
  if (!ahead.null() && !read(ahead, fresh)) return false;
  reader = std::move(ahead);
  value = std::move(fresh);
  return true;
}

// Reads a part of a record that was kept as a tree: `taken<uint64_t>(record["type"])`. None: it is missing or can't be
// read. Unlike Value::as and Value::integer, this also takes a number in quotes, and a record with an odd field.
template <class T> std::optional<T> taken(const json::Value& part) {
  if (part.is_null()) return {};
  json::Reader reader = json::lenient(part);
  T value{};
  return read(reader, value) ? std::optional(std::move(value)) : std::nullopt;
}

}
