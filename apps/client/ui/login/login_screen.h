#pragma once

#include "app/app.h"

namespace ui::login {

// In place of the main frame while no session is wanted: at the start, and to add an account.
void draw_login_screen(App&, toolkit::Context&);

// Call it in every frame without the login screen. Otherwise the next login screen would continue a sign-in that was
// abandoned.
void forget_login_form(App&);

}
