#pragma once

#include "app/app.h"

// The main window, which goes into the tray when the user closes it.
namespace app {

void hide_instead_of_closing(App&, toolkit::Context&);  // each frame; only while a panel shows the tray's icon
bool is_window_hidden(App&);
void show_window(App&);  // out of the tray, or from behind others

// They end the program, which a plain WindowCommand::Close may not.
void quit(App&);  // asks first when something would be lost
void quit_at_once(App&);

}
