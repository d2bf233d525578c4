#pragma once

#include <SDL_events.h>
#include <SDL_syswm.h>

// Include this only in .cpp files of this library, since X11 defines macros with common names.
namespace shellglue {

// The X11 event within one of SDL's system events; null: there is none.
inline const XEvent* x11_event(const SDL_Event& event) {
  if (event.type != SDL_SYSWMEVENT || event.syswm.msg->subsystem != SDL_SYSWM_X11) return nullptr;
  return &event.syswm.msg->msg.x11.event;
}

}
