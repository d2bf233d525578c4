#pragma once

#include <vector>

#include "drawcore/text/layout/layout.h"

// Where the lines of a paragraph break.
namespace drawcore::text::text_layout {

float wrap_width(const TextJob&);

// Fills the galley's rows; sets `elided` when the job allows fewer than the text needs.
void break_into_rows(const TextJob&, std::vector<PendingParagraph>, Galley&);

}
