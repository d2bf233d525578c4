#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::accounts {

void draw_status_picker(App&, Ui&);  // how others see the user: online, idle …

}
