#pragma once

#include <string>
#include <string_view>

#include "drawcore/text/font_catalog.h"

namespace fonts {

// The icon font, limited to the code points in resources/icons.tsv.
drawcore::text::FontData icon_font();

// An icon of that font by its name ("mark_chat_read"), as an SVG document in `currentColor`. Empty: there is none.
std::string icon_svg(std::string_view name);

}
