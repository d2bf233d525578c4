#pragma once

#include <span>

#include "drawcore/text/galley.h"

namespace drawcore::text::fonts {
class FontSystem;
}

namespace drawcore::text::text_layout {

// Finds which glyphs of a paragraph run from right to left; the paragraph itself starts at the left.
void find_levels(fonts::FontSystem&, const TextJob&, std::span<PlacedGlyph>);

// Places the glyphs of a row in the order of the screen; the list keeps that of the text.
void reorder(Row&, float pixels_per_point);

}
