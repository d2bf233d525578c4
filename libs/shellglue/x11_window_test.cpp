#include <doctest/doctest.h>

#include "shellglue/x11_window.h"

// clang-format off: X11's macros take common words, so it comes last
#include <SDL.h>
#include <SDL_syswm.h>
// clang-format on

TEST_CASE("x11: a click on the window right after one on its web page counts where it is made") {
  SDL_SysWMmsg message{};
  message.subsystem = SDL_SYSWM_X11;
  XCrossingEvent& crossing = message.msg.x11.event.xcrossing;
  crossing.type = EnterNotify;
  crossing.detail = NotifyInferior;
  crossing.x = 1266;
  crossing.y = 50;
  SDL_Event event{};
  event.syswm = {.type = SDL_SYSWMEVENT, .msg = &message};
  CHECK(shellglue::x11::back_from_child(event) == toolkit::Vec2{1266, 50});
  crossing.detail = NotifyAncestor;  // from outside: SDL tells
  CHECK_FALSE(shellglue::x11::back_from_child(event));
}
