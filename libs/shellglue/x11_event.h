#pragma once

#include <SDL_events.h>
#include <SDL_syswm.h>

// For this library's own files: X11's macros take common words.
namespace shellglue {

// The event of X11 that one of SDL's system events brings; null: none.
inline const XEvent* x11_event(const SDL_Event& event) {
  if (event.type != SDL_SYSWMEVENT || event.syswm.msg->subsystem != SDL_SYSWM_X11) return nullptr;
  return &event.syswm.msg->msg.x11.event;
}

}
