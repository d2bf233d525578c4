#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "plindor/theme/css_colours.h"

// Converts a stylesheet that was written for the service's web client to colours of our palette and lists of fonts.
namespace plindor::theme {

inline constexpr size_t MOST_SHEET_BYTES = 2 << 20;
inline constexpr char TOO_BIG[] = "the file is over 2 MB, too big for a theme";

struct PaletteSlot {
  std::string_view key;                    // the palette's name for the colour
  const char* label = "";                  // English, for the user
  std::array<std::string_view, 4> vars{};  // custom properties, the preferred one first
};
std::span<const PaletteSlot> palette_slots();

struct AppliedSlot {
  const PaletteSlot* slot = nullptr;
  std::string_view variable;  // which of its `vars` gave the colour
  Rgba colour;
};

struct ParsedTheme {
  std::vector<AppliedSlot> applied;   // in the order of the slots
  std::vector<std::string> warnings;  // one for each value that should be a colour and isn't
  std::vector<std::string> ui_fonts, code_fonts;
  size_t variable_count = 0;
};

ParsedTheme parse_theme_css(std::string_view css);  // never fails: what can't be used is left out

}
