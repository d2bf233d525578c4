#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::shortcuts {

bool is_arrow(Key);

// Four arrows that light up while their key is held, or after a click.
void draw_arrow_tiles(App&, Ui&, Vec2 left_top);

}
