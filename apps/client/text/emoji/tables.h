#pragma once

#include "text/emoji/emoji.h"

// Written by tools/emoji_tables.py.
namespace emoji {

struct Alias {
  std::string_view shortcode, text;
};

struct SkinTones {
  std::string_view text;
  std::string_view variants[5];  // from light to dark
};

extern const std::span<const Category> CATEGORIES;
extern const std::span<const Alias> ALIASES;  // by shortcode
extern const std::span<const SkinTones> SKIN_TONES;

}
