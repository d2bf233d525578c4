#pragma once

#include "toolkit/output.h"

struct SDL_Window;

// Window functions for Wayland that SDL lacks. If the desktop has XWayland, our window is an X11 window, and these
// aren't used.
namespace shellglue::wayland {

void follow_pointer(SDL_Window*);  // call it once at the start, otherwise the first press can't move the window

// The window follows the pointer until the button is released. False: this isn't a Wayland window.
bool start_move(SDL_Window*);
bool start_resize(SDL_Window*, toolkit::ResizeEdge);

}
