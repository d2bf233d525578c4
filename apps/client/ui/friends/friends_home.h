#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::friends {

// The friends with their tabs; beside them, when there is room, what they are doing now. Fills the region.
void draw_friends_home(App&, toolkit::Ui&);
void focus_search(App&);  // nothing on the tab that has no search field

}
