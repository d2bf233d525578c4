#pragma once

#include "app/app.h"

namespace ui::login {

// In place of the main frame while no session is wanted: at the start, and to add an account.
void draw_login_screen(App&, toolkit::Context&);

// Called in every frame without the login screen. Else the next one would take up a sign-in that was left or cut short.
void forget_login_form(App&);

}
