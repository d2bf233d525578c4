#pragma once

#include "drawcore/text/layout/layout.h"

namespace drawcore::text::fonts {
class FontSystem;
}

namespace drawcore::text::text_layout {

// Finds which glyphs of a paragraph run from right to left, and whether it does itself.
void find_levels(fonts::FontSystem&, const TextJob&, PendingParagraph&);

// Places the glyphs of a row in the order of the screen; the list keeps that of the text.
void reorder(Row&, float pixels_per_point);

}
