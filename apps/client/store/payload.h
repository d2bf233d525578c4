#pragma once

#include <optional>
#include <string_view>

#include "base/json/reader.h"

namespace store {

// The value under a key, as a cursor of its own. None: there is no such key.
inline std::optional<json::Reader> part(const json::Reader& payload, std::string_view key) {
  json::Reader ahead = payload;
  if (!ahead.enter(key)) return {};
  return ahead;
}

// One line in the log for what was left out, with the reason that the reader holds.
void skipped(std::string_view what, const json::Reader&);

// Reads the next value, or says in the log that it was left out.
template <class T> bool take_or_skip(json::Reader& reader, T& value, std::string_view what) {
  json::Reader ahead = reader;
  if (!read(ahead, value)) {
    skipped(what, ahead);
    return false;
  }
  reader = std::move(ahead);
  return true;
}

// Calls the step for each object in a list, and skips everything else. The step must read its object whole or not at
// all.
template <class Step> void for_each(json::Reader& list, Step step) {
  if (list.next() != json::Kind::List) return;
  for (json::Items item(list); item.next();)
    if (list.next() == json::Kind::Object) step(list);
}
template <class Step> void for_each(std::optional<json::Reader> list, Step step) {
  if (list) for_each(*list, step);
}

}
