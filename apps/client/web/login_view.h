#pragma once

#include <string>

#include "web/view.h"

// The service's own login page. The user signs in there, and the client takes over the token.
namespace web {

// `server` is the one that the user then signs in to. A failure is shown as the login screen's error.
void open_login_page(App&, std::string server);
void close_login_page(App&);
bool is_login_page_open(App&);
const std::string& login_page_note(App&);  // the page's latest note for the user

void place_login_page(App&, const Slot&);  // called by the login screen, in each frame
void run_login_page(App&, toolkit::Context&);

}
