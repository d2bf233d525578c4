#pragma once

#include "app/app.h"

// The main window, which goes into the tray when the user closes it.
namespace app {

void hide_instead_of_closing(App&, toolkit::Context&);  // each frame; only while a panel shows the tray's icon
bool is_window_hidden(App&);
bool is_window_forgotten(App&);  // hidden, or not touched for minutes: tests of microphones and cameras end then
void show_window(App&);          // out of the tray, or from behind others

// Both end the program. A plain WindowCommand::Close may only hide it in the tray.
void quit(App&);  // asks first when something would be lost
void quit_at_once(App&);

}
