#pragma once

#include "app/app.h"

namespace ui::warnings {

void draw_quit_question(App&, toolkit::Context&);  // while the end of the program would cost the user something

}
