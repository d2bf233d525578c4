#pragma once

#include "ui/widgets/names.h"

namespace ui::expression {

// The places of a picker's parts within its window.
struct Places {
  Rect search, body, footer;
  bool takes_focus = false;  // it has just opened
};
Places places_within(const Rect& window, float search_top, bool has_footer = true);
void draw_line_below_search(Ui&, const Places&);

}
