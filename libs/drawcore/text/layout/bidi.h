#pragma once

#include "drawcore/text/layout/layout.h"

namespace drawcore::text::fonts {
class FontSystem;
}

namespace drawcore::text::text_layout {

// Finds which glyphs of a paragraph run from right to left, and whether the paragraph itself does.
void find_levels(fonts::FontSystem&, const TextJob&, PendingParagraph&);

// Gives the glyphs of a row their places on the screen. Their list keeps the order of the text.
void reorder(Row&, float pixels_per_point);

}
