#pragma once

#include "app/app.h"

namespace ui::login {

// In place of the main frame while no session is wanted: at the start, and to add an account.
void draw_login_screen(App&, toolkit::Context&);

}
