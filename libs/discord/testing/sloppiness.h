#pragma once

#include "base/json/value.h"

namespace discord::testing {

// How servers written by others deviate from the documented shapes, in answers and in dispatches.
struct Sloppiness {
  bool leaves_out_optional = false;  // fields that are null or false
  bool nulls_empty_lists = false;
  bool quotes_numbers = false;
  bool operator==(const Sloppiness&) const = default;
};
inline constexpr Sloppiness SLOPPY{true, true, true};

json::Value made_sloppy(const json::Value& payload, Sloppiness);  // an empty list that is the whole payload stays

}
