#pragma once

#include "app/app.h"

// The dialog in which one makes a server or joins one by an invite.
namespace ui::add_server {

void open(App&);
void show_dialog(App&, toolkit::Context&);

}
