#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::settings {

void draw_camera_choice(App&, Ui&);  // which camera, and its test picture

}
