#pragma once

#include "app/app.h"

namespace ui::login {

// In place of the main frame while no session is wanted: at the start, and to add an account.
void draw_login_screen(App&, toolkit::Context&);

// In every other frame. Else the next login screen would take up a sign-in that was left or cut short.
void forget_login_form(App&);

}
