#pragma once

#include "app/app.h"

// The people who run a server can use the logins that are sent to it. So the user is first told whose server it is,
// unless it is their own.
namespace ui::login {

void log_in_by_page(App&);    // the service's page gives a login, which goes to the server in the form
void ask_about_server(App&);  // before the form's login goes to a server that another user runs
void draw_recipient_question(App&, toolkit::Context&);

}
