#pragma once

#include "drawcore/text/galley.h"

namespace drawcore::text::text_layout {

// Left, centred, right or justified: x = 0 is the edge or middle that all rows share.
void align_rows(Galley&);

// One below the other, every glyph on its baseline; gives the galley its rectangle.
void stack_rows(Galley&);

}
