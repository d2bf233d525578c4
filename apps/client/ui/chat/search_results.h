#pragma once

#include "ui/search/search.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// The panel at the window's right edge. Fills the region.
void draw_search_results(App&, Ui&, const search::Search&);

}
