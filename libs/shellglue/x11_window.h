#pragma once

#include <cstdint>
#include <optional>

#include "toolkit/output.h"

union SDL_Event;
struct SDL_Window;

// What SDL leaves to X11. On another window system these do nothing.
namespace shellglue::x11 {

// Of SDL's system events, which come right before what SDL makes of them.
std::optional<uint64_t> pressed_keysym(const SDL_Event&);  // also when the key is released
std::optional<bool> right_alt_writes(uint64_t keysym);     // none: another key
std::optional<bool> files_hovering(const SDL_Event&);      // none: not about dragged files

// The window manager takes the pointer until the button comes up, which then nobody else sees.
void start_move(SDL_Window*);
void start_resize(SDL_Window*, toolkit::ResizeEdge);

// What is there stays until the next frame is painted: no flash of the background while resizing.
void keep_contents_on_resize(SDL_Window*);

void* native_handle(SDL_Window*);  // the X11 window's id; null: none

}
