#pragma once

#include "toolkit/output.h"

struct SDL_Window;

// What SDL has no function for, with Wayland. Where a desktop has XWayland, the window is an X11 one.
namespace shellglue::wayland {

void follow_pointer(SDL_Window*);  // once, or the first press moves nothing

// The pointer takes the window along from where it is held now. False: this is no Wayland window.
bool start_move(SDL_Window*);
bool start_resize(SDL_Window*, toolkit::ResizeEdge);

}
