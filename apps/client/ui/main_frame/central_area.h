#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::main_frame {

// What one looks at: a channel or a page. Fills the region.
void draw_central_area(App&, toolkit::Ui&);

}
