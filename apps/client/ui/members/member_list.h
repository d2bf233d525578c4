#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::members {

// The people who may see the open channel, in the service's order. Fills the region.
void draw_member_list(App&, toolkit::Ui&);

}
