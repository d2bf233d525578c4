#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::main_frame {

// The page in the middle while no conversation is open. Fills the region.
void draw_home_page(App&, toolkit::Ui&);

}
