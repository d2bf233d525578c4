/*
 * Runs window commands against a real X server and checks them from outside SDL. The first test
 * has a window manager that answers nothing, and fails if a command waits for it. The second has
 * none, and reads with xprop and xwininfo what the commands left on the window. Both start the
 * server before anything connects to it, and choose SDL's X11 driver before SDL_Init.
 */
#include <condition_variable>
#include <cstdlib>
#include <mutex>
#include <ostream>
#include <thread>

#include <SDL.h>
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "platform/capture/testing/x_server.h"
#include "platform/capture/x11.h"
#include "shellglue/window_commands.h"
#include "shellglue/x11_window.h"

using capture::testing::XServer, toolkit::WindowCommand;

namespace {

// A window manager that gets all requests about windows and ignores them. Code that waits for it is released after ten
// seconds.
class SilentWindowManager {
 public:
  SilentWindowManager() {
    // With this mask on the root window, the server passes other clients' requests to map or
    // configure top-level windows to this client instead of carrying them out.
    const uint32_t wishes = XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
    xcb_change_window_attributes(x_, x_.root(), XCB_CW_EVENT_MASK, &wishes);
    // The reply comes after the server has handled the requests before it, so the mask is in force
    // when the constructor returns.
    x_.ask(xcb_get_input_focus, xcb_get_input_focus_reply);
  }

  // Works although mapping is redirected, because the server doesn't redirect the requests of the
  // client that holds the mask.
  void set_mapped(uint32_t window, bool is_mapped) {
    (is_mapped ? xcb_map_window : xcb_unmap_window)(x_, window);
    x_.ask(xcb_get_input_focus, xcb_get_input_focus_reply);
  }

  // Whether the action returned without waiting for the window manager.
  bool is_not_needed_for(uint32_t window, const std::function<void()>& action) {
    std::mutex mutex;
    std::condition_variable_any done;
    bool has_waited = false;
    std::jthread patience([&](const std::stop_token& returned) {
      std::unique_lock lock(mutex);
      // The condition is never true, so the wait ends by the stop request or after ten seconds.
      // Both return false; stop_requested() tells them apart.
      if (done.wait_for(lock, returned, std::chrono::seconds(10), [] { return false; }) || returned.stop_requested())
        return;
      has_waited = true;
      // Shows the window in the manager's place, so that an action stuck waiting for that returns
      // and the test can fail instead of hanging.
      set_mapped(window, true);
    });
    action();
    patience.request_stop();
    // Only after this may `has_waited` be read, since the thread writes it without the lock being
    // taken here.
    patience.join();
    return !has_waited;
  }

 private:
  const capture::x11::Connection x_ = capture::x11::Connection::open().value();
};

}

TEST_CASE("window commands: no window manager is waited for") {
  const XServer screen;
  setenv("SDL_VIDEODRIVER", "x11", 1);
  SilentWindowManager manager;
  REQUIRE(SDL_Init(SDL_INIT_VIDEO) == 0);
  // Hidden at first, since showing it would already be a request that the manager ignores.
  SDL_Window* const window = SDL_CreateWindow("", 0, 0, 80, 60, SDL_WINDOW_RESIZABLE | SDL_WINDOW_HIDDEN);
  const auto id = uint32_t(reinterpret_cast<uintptr_t>(shellglue::x11::native_handle(window)));
  shellglue::WindowInputState input(toolkit::Context{}, window, 4096);
  const auto is_shown = [&] {
    SDL_WarpMouseGlobal(0, 0);  // waits for the server
    SDL_PumpEvents();
    return (SDL_GetWindowFlags(window) & SDL_WINDOW_SHOWN) != 0;
  };

  for (const bool was_seen : {false, true}) {  // new, and on a workspace that the user has left
    CAPTURE(was_seen);
    if (was_seen) manager.set_mapped(id, true);
    CHECK(is_shown() == was_seen);
    // Changes nothing in the first round. In the second, the window is unmapped behind SDL's back,
    // as when the user changes workspaces.
    manager.set_mapped(id, false);
    CHECK_FALSE(is_shown());
    // The order matters, as the commands share one window: each starts from the state that the one
    // before left.
    for (const WindowCommand& command : {WindowCommand{WindowCommand::Visible, true},
                                         {WindowCommand::Maximized, true},
                                         {WindowCommand::Maximized},
                                         {WindowCommand::Minimized},
                                         {WindowCommand::Focus},
                                         {.kind = WindowCommand::OuterPosition, .vec = {9, 9}},
                                         {WindowCommand::Decorations, true},
                                         {WindowCommand::Visible, false},
                                         {WindowCommand::Visible, true}}) {
      CAPTURE(int(command.kind));
      CHECK(manager.is_not_needed_for(id, [&] { shellglue::apply_viewport_command(input, window, command); }));
    }
  }
  SDL_DestroyWindow(window);
  SDL_Quit();
}

TEST_CASE("window commands: what a window manager goes by is set, and taken away again") {
  const XServer screen;
  setenv("SDL_VIDEODRIVER", "x11", 1);
  REQUIRE(SDL_Init(SDL_INIT_VIDEO) == 0);
  SDL_Window* const window = SDL_CreateWindow("", 0, 0, 80, 60, SDL_WINDOW_RESIZABLE);
  const auto id = reinterpret_cast<uintptr_t>(shellglue::x11::native_handle(window));
  shellglue::WindowInputState input(toolkit::Context{}, window, 4096);

  // `on` must make the pattern appear in xprop's output and `off` must make it vanish again. It is
  // a basic regular expression for grep, where ".*" matches anything and a bare "(" is just a
  // character.
  const struct {
    WindowCommand on, off;
    const char* property;
  } cases[]{
      {{.kind = WindowCommand::ResizeIncrements, .vec = {7, 9}},
       {WindowCommand::ResizeIncrements},
       "increment: 7 by 9"},
      {{.kind = WindowCommand::Theme, .text = "dark"}, {WindowCommand::Theme}, "VARIANT.*dark"},
      {{.kind = WindowCommand::EnableButtons, .buttons = {true, false, false}},
       {WindowCommand::EnableButtons},
       "0x3, 0x26"},
      {{.kind = WindowCommand::Icon, .icon = {1, 1, {{1, 2, 3, 255}}}}, {WindowCommand::Icon}, "_NET_WM_ICON(CARD"},
  };
  for (const auto& [on, off, property] : cases) {
    INFO(std::string_view(property));
    for (const WindowCommand* command : {&on, &off}) {
      shellglue::apply_viewport_command(input, window, *command);
      SDL_WarpMouseGlobal(0, 0);  // waits for the server
      // The shell returns the status of grep, the last in the pipe: 0 if it found the pattern.
      const bool is_set = std::system(fmt::format("xprop -id {} | grep -q '{}'", id, property).c_str()) == 0;
      CHECK(is_set == (command == &on));
    }
  }

  // A minimised window as compositing window managers keep it: still mapped.
  const auto hide = fmt::format("xprop -id {} -f _NET_WM_STATE 32a -set _NET_WM_STATE _NET_WM_STATE_HIDDEN", id);
  // Sets the property by hand, as no window manager runs here to do it. SDL learns of it while
  // pumping events and then reports the window as minimised.
  REQUIRE(std::system(hide.c_str()) == 0);
  SDL_WarpMouseGlobal(0, 0);
  SDL_PumpEvents();
  REQUIRE((SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) != 0);
  shellglue::apply_viewport_command(input, window, {WindowCommand::Visible, false});
  SDL_WarpMouseGlobal(0, 0);
  // Asks the server and not SDL, whose flags could say hidden while the window is still mapped.
  CHECK(std::system(fmt::format("xwininfo -id {} | grep -q IsUnMapped", id).c_str()) == 0);

  SDL_DestroyWindow(window);
  SDL_Quit();
}
