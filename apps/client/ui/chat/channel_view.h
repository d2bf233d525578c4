#pragma once

#include "app/app.h"

namespace toolkit {
class Ui;
}

namespace ui::chat {

// The open channel with everything around it, or what stands there when none is open. Fills the region.
void draw_channel_view(App&, toolkit::Ui&);

}
