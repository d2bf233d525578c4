#pragma once

#include "app/app.h"
#include "toolkit/fwd.h"

namespace ui::settings {

// The typing effects of the message box, with a preview.
void draw_typing_section(App&, toolkit::Ui&);

}
