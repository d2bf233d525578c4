#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace toolkit {
class Context;
}

// The fonts that a CSS theme asks for, as far as they are installed.
namespace fonts {

struct ThemeFontNames {  // font-family lists; empty: the program's own font
  std::vector<std::string> text, code;
  bool operator==(const ThemeFontNames&) const = default;
};

// Looks for them on a thread of its own, also in `own_folder`, and then has the fonts made anew. The same lists again
// cost nothing.
void set_theme_fonts(toolkit::Context&, ThemeFontNames, std::filesystem::path own_folder);

std::string theme_font_note();  // what was found, for the user; empty: the theme names no font

}
