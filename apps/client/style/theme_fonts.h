#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace toolkit {
class Context;
}

// Uses the fonts that a CSS theme asks for, if they are installed.
namespace fonts {

struct ThemeFontNames {  // font-family lists; empty: the program's own font
  std::vector<std::string> text, code;
  bool operator==(const ThemeFontNames&) const = default;
};

// Looks for the fonts on a thread of its own, also in `own_folder`, and then installs them. Calling it again with the
// same lists costs nothing.
void set_theme_fonts(toolkit::Context&, ThemeFontNames, std::filesystem::path own_folder);

std::string theme_font_note();  // what was found, for the user; empty: the theme names no font

}
