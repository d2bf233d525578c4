#pragma once

#include "toolkit/output.h"

struct SDL_Window;

// What SDL has no function for, with Wayland. Where a desktop has XWayland, the window is an X11 one.
namespace shellglue::wayland {

void follow_pointer(SDL_Window*);  // once, or the first press moves nothing

// From where the pointer is held now. False: not a Wayland window.
bool start_move(SDL_Window*);
bool start_resize(SDL_Window*, toolkit::ResizeEdge);

}
