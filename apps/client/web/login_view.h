#pragma once

#include <string>

#include "web/view.h"

// The service's own login page. The user signs in there, and the client takes over the token.
namespace web {

// That server will be given the login. A failure becomes the login screen's error.
void open_login_page(App&, std::string server);
void close_login_page(App&);
bool is_login_page_open(App&);
const std::string& login_page_note(App&);  // the last thing that the page wants the user to know

void place_login_page(App&, const Slot&);  // by the login screen, each frame
void run_login_page(App&, toolkit::Context&);

}
