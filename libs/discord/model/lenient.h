#pragma once

#include <utility>

#include "base/json/reader.h"

namespace discord::model {

// Takes a value when it can be read and leaves everything as it is when it can't: newer versions of the service must
// not cost us the rest of what they send.
template <class T> bool take(json::Reader& reader, T& value) {
  json::Reader ahead = reader;
  T fresh{};
  if (!ahead.null() && !read(ahead, fresh)) return false;
  reader = std::move(ahead);
  value = std::move(fresh);
  return true;
}

}
