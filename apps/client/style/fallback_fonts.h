#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "drawcore/text/font_catalog.h"

namespace fonts {

using drawcore::text::CharRange;

enum class CjkScript : uint8_t { None, Japanese, Korean, TraditionalChinese, SimplifiedChinese };

CjkScript script_for_locale(std::string_view locale);
const char* name_of(CjkScript);

// An installed font for characters that the program's own fonts lack. It is opened when it is first needed.
struct Fallback {
  const char* key;
  const char* file;  // under /usr/share/fonts/truetype/
  CharRange serves[6]{};
  uint32_t face = 0;
  CjkScript cjk = CjkScript::None;

  drawcore::text::FontData load() const;
};

extern const std::span<const Fallback> RIGHT_TO_LEFT, RIGHT_TO_LEFT_BOLD;  // Arabic, Hebrew
extern const std::span<const Fallback> ALPHABETS, ALPHABETS_BOLD;          // the rest of Latin, Greek, Cyrillic

// Fonts for symbols and all other scripts. For signs that the East Asian scripts share, the font of `script` comes
// first. `bold`: only the scripts of the interface's languages.
std::vector<const Fallback*> other_scripts(CjkScript, bool bold = false);

}
