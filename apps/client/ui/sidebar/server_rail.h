#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::sidebar {

void draw_rail(App&, toolkit::Ui&);  // fills the region, which is 72 wide

}
