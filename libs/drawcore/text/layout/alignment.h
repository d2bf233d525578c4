#pragma once

#include "drawcore/text/galley.h"

namespace drawcore::text::text_layout {

// Left, centred, right or justified: x = 0 is the edge or middle that all rows share.
void align_rows(Galley&);

// Puts the rows below each other and every glyph on its baseline, and sets the galley's rectangle.
void stack_rows(Galley&);

}
