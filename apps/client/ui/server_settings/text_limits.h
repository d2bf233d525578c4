/*
 * Measures typed text after trimming, so outer blanks never count; both bounds are inclusive.
 */
#pragma once

#include <string_view>

#include "base/text/characters.h"

namespace ui::server_settings {

inline bool trimmed_length_within(std::string_view typed, size_t shortest, size_t longest) {
  const size_t length = text::length(text::trim(typed));
  return length >= shortest && length <= longest;
}

}
