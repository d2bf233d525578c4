#pragma once

#include "app/app.h"

// Whoever runs a server has the login that is sent there. So who that is gets named first, unless it is the user.
namespace ui::login {

void log_in_by_page(App&);    // the service's page gives a login, which goes to the server in the form
void ask_about_server(App&);  // before the form's login goes to a server that another user runs
void draw_recipient_question(App&, toolkit::Context&);

}
