#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::friends {

// The column of what friends do at the moment: who talks where, who plays or listens to what.
void draw_active_now(App&, toolkit::Ui&);

}
