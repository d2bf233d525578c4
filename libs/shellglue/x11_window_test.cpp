/*
 * Feeds hand-made X11 and SDL events to the window's input code and checks what the toolkit gets
 * from them. A native event comes wrapped in SDL_SYSWMEVENT, right before the SDL event made of
 * it. The tests that send both keep that order, because the native one brings the X server's time
 * or the key's meaning. ForeignKeys and RevealedPlace are given their times as plain numbers, so
 * their tests need no window. The tests with a window use SDL's dummy video driver, and only the
 * one that changes the keyboard mapping starts an X server.
 */
#include <doctest/doctest.h>

#include "platform/capture/testing/x_server.h"
#include "shellglue/input.h"
#include "shellglue/x11_window.h"

// clang-format off: X11's macros take common words, so it comes last
#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/keysym.h>
// clang-format on

TEST_CASE("x11: a click on the window right after one on its web page counts where it is made") {
  SDL_SysWMmsg message{};
  message.subsystem = SDL_SYSWM_X11;
  // A reference into `message`, to which `event` points, so each later change to it is what the
  // next pointer_entry reads.
  XCrossingEvent& crossing = message.msg.x11.event.xcrossing;
  crossing.type = EnterNotify;
  crossing.detail = NotifyInferior;
  crossing.x = 1266;
  crossing.y = 50;
  SDL_Event event{};
  event.syswm = {.type = SDL_SYSWMEVENT, .msg = &message};
  CHECK(shellglue::x11::pointer_entry(event)->at == toolkit::Vec2{1266, 50});
  CHECK(shellglue::x11::pointer_entry(event)->is_from_child);
  crossing.detail = NotifyAncestor;  // from outside: SDL reports it
  CHECK_FALSE(shellglue::x11::pointer_entry(event)->is_from_child);
  // The end of a grab also makes an EnterNotify, though the pointer hasn't moved, so it must not
  // count as an entry.
  crossing.mode = NotifyUngrab;
  CHECK_FALSE(shellglue::x11::pointer_entry(event));
}

TEST_CASE("a key that closed another program's window and is still held does nothing to ours") {
  constexpr uint32_t ENTER = 36, A = 38;
  shellglue::ForeignKeys keys;
  CHECK_FALSE(keys.claims(A, true, 100));
  // A is held as well, but its press was already seen here at 100, so it stays ours. Only Enter is
  // claimed.
  keys.look({ENTER, A});
  CHECK(keys.claims(ENTER, true, 200));
  // A release and a press with the same time, 240, are one repeat, so Enter stays claimed. The
  // release at 260 has no such press, so the press at 400 is a new one and ours.
  CHECK(keys.claims(ENTER, false, 240));  // a repeat in two halves
  CHECK(keys.claims(ENTER, true, 240));
  CHECK_FALSE(keys.claims(A, true, 250));
  CHECK(keys.claims(ENTER, false, 260));
  CHECK_FALSE(keys.claims(ENTER, true, 400));
  // Enter went down in our window at 400. Without leave it would count as ours, as A did above.
  keys.leave();  // Enter opened a file dialog, and also closed it
  keys.look({ENTER});
  CHECK(keys.claims(ENTER, true, 900));
}

TEST_CASE("the second half of a double click that closed another program's window isn't meant for ours") {
  using toolkit::Vec2;
  constexpr Vec2 AT{100, 100};
  struct Case {
    const char* name;
    std::vector<Vec2> moves;
    double pressed_at;
    bool is_new;
  };
  // The pointer enters at 5, so 5.1 is too soon for the user to have seen the window, and 5.4
  // isn't. A movement to the very place of the entry tells that the pointer came by moving. After
  // a tremble to 101 the same place tells nothing of the kind.
  const Case cases[] = {
      {"at once", {}, 5.1, true},
      {"seen for a moment", {}, 5.4, false},
      {"the hand trembles", {{101, 100}, AT}, 5.1, true},
      {"the hand goes elsewhere", {{120, 100}}, 5.1, false},
      {"the pointer had come by itself", {AT}, 5.1, false},
  };
  for (const Case& each : cases) {
    shellglue::RevealedPlace place;
    place.enter(AT, 5);
    for (const Vec2 to : each.moves) place.move(to);
    CHECK_MESSAGE(place.is_new(each.pressed_at) == each.is_new, each.name);
  }
}

TEST_CASE("x11: after a stall each press has a frame of its own, and tells when it was made") {
  using toolkit::event::PointerPress;
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  SDL_Init(SDL_INIT_VIDEO);
  SDL_Window* window = SDL_CreateWindow("", 0, 0, 800, 600, 0);
  shellglue::WindowInputState input({}, window, 4096);
  const auto tell_time = [&](int what, uint32_t milliseconds) {
    SDL_SysWMmsg message{};
    message.subsystem = SDL_SYSWM_X11;
    // XMotionEvent has its type and time at the same places as XButtonEvent, so this serves
    // MotionNotify too.
    message.msg.x11.event.xbutton.type = what;
    message.msg.x11.event.xbutton.time = milliseconds;
    SDL_Event native{};
    native.syswm = {.type = SDL_SYSWMEVENT, .msg = &message};
    input.translate_window_event(native);
  };
  const auto button = [&](uint32_t milliseconds, bool is_pressed) {
    tell_time(is_pressed ? ButtonPress : ButtonRelease, milliseconds);
    SDL_Event event{};
    event.button = {.type = is_pressed ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP, .button = SDL_BUTTON_LEFT};
    event.button.state = is_pressed ? SDL_PRESSED : SDL_RELEASED;
    input.translate_window_event(event);
  };
  tell_time(MotionNotify, 6000);  // arrived at once; the following events are older
  for (const uint32_t at : {5000u, 5700u}) {
    button(at, true);
    button(at + 100, false);
  }
  std::vector<double> times;
  std::string frames;
  do {
    for (const toolkit::Event& event : input.take_input().events) {
      const auto* press = std::get_if<PointerPress>(&event);
      if (!press) continue;
      times.push_back(*press->time);
      frames += press->pressed ? "press " : "release ";
    }
    frames += "| ";
  } while (input.has_more_input());
  // Three frames: a click, an empty one, and the other click. The times run from the press at 5000
  // to the release at 5800, hence 0.8 seconds.
  CHECK(frames == "press release | | press release | ");
  CHECK(times.back() - times.front() == doctest::Approx(0.8).epsilon(0.01));
  SDL_DestroyWindow(window);
  SDL_Quit();
}

TEST_CASE("x11: the menu key as the keyboard's Compose key opens no menu") {
  constexpr uint8_t MENU_KEY = 135;
  const capture::testing::XServer server;
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  SDL_Init(SDL_INIT_VIDEO);
  SDL_Window* window = SDL_CreateWindow("", 0, 0, 800, 600, 0);
  shellglue::WindowInputState input({}, window, 4096);
  for (KeySym meaning : {XK_Menu, XK_Multi_key}) {
    // Xlib keeps a connection's keyboard mapping once it has looked it up. A new connection for
    // each meaning starts without the old one.
    Display* const display = XOpenDisplay(nullptr);
    XChangeKeyboardMapping(display, MENU_KEY, 1, &meaning, 1);
    XSync(display, False);
    SDL_SysWMmsg message{};
    message.subsystem = SDL_SYSWM_X11;
    message.msg.x11.event.xkey = {.type = KeyPress, .display = display, .keycode = MENU_KEY};
    SDL_Event native{}, event{};
    native.syswm = {.type = SDL_SYSWMEVENT, .msg = &message};
    input.translate_window_event(native);
    // This event is the same for both meanings. Only the native one before it, with its display
    // and key code, can tell them apart.
    event.key = {.type = SDL_KEYDOWN, .keysym = {.scancode = SDL_SCANCODE_APPLICATION}};
    input.translate_window_event(event);
    CHECK(input.take_input().events.empty() == (meaning != XK_Menu));
    XCloseDisplay(display);
  }
  SDL_DestroyWindow(window);
  SDL_Quit();
}
