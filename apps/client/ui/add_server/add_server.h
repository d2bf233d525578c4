#pragma once

#include <string>

#include "app/app.h"

// The dialog for creating a server, or joining one by an invite.
namespace ui::add_server {

void open(App&);
void join_by(App&, std::string invite);  // asks first
void show_dialog(App&, toolkit::Context&);

}
