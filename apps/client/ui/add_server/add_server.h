#pragma once

#include <string>

#include "app/app.h"

// The dialog in which one makes a server or joins one by an invite.
namespace ui::add_server {

void open(App&);
void join_by(App&, std::string invite);  // asks whether to
void show_dialog(App&, toolkit::Context&);

}
