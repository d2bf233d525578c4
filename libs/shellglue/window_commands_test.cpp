#include <cstdlib>
#include <ostream>

#include <SDL.h>
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "platform/capture/testing/daemon.h"
#include "shellglue/window_commands.h"
#include "shellglue/x11_window.h"

using capture::testing::Daemon, toolkit::WindowCommand;

TEST_CASE("window commands: what a window manager goes by is set, and taken away again") {
  Daemon screen("Xvfb -displayfd 1 -nolisten tcp -noreset");
  setenv("DISPLAY", (":" + screen.read_line()).c_str(), 1);
  setenv("SDL_VIDEODRIVER", "x11", 1);
  REQUIRE(SDL_Init(SDL_INIT_VIDEO) == 0);
  SDL_Window* const window = SDL_CreateWindow("", 0, 0, 80, 60, SDL_WINDOW_RESIZABLE);
  const auto id = reinterpret_cast<uintptr_t>(shellglue::x11::native_handle(window));
  shellglue::WindowInputState input(toolkit::Context{}, window, 4096);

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
      const bool is_set = std::system(fmt::format("xprop -id {} | grep -q '{}'", id, property).c_str()) == 0;
      CHECK(is_set == (command == &on));
    }
  }

  // A minimised window as compositing window managers keep it: still mapped.
  std::system(fmt::format("xprop -id {} -f _NET_WM_STATE 32a -set _NET_WM_STATE _NET_WM_STATE_HIDDEN", id).c_str());
  SDL_WarpMouseGlobal(0, 0);
  SDL_PumpEvents();
  REQUIRE((SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) != 0);
  shellglue::apply_viewport_command(input, window, {WindowCommand::Visible, false});
  SDL_WarpMouseGlobal(0, 0);
  CHECK(std::system(fmt::format("xwininfo -id {} | grep -q IsUnMapped", id).c_str()) == 0);

  SDL_DestroyWindow(window);
  SDL_Quit();
  unsetenv("DISPLAY");
}
