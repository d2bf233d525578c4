#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::sidebar {

// The channels that the user collected from all servers, in categories of their own.
void draw_favourites(App&, toolkit::Ui&);

}
