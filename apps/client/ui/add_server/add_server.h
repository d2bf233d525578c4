#pragma once

#include "app/app.h"
#include "backend/events/servers.h"

// The dialog in which one makes a server or joins one by an invite.
namespace ui::add_server {

void open(App&);
void show_dialog(App&, toolkit::Context&);
void handle_outcome(App&, const backend::events::ServerAdded&);

}
