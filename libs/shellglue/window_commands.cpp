/*
 * Carries out the toolkit's window commands on an SDL window and reports the window's state back.
 * apply_viewport_command() converts the command's vector from points to window units, then picks
 * the call by kind. Several helpers try a function from `x11` first and leave the work to SDL if
 * it returns false. refresh_viewport_info() goes the other way: it reads SDL's flags and sizes and
 * divides by the same scale.
 */
#include "shellglue/window_commands.h"

#include <algorithm>
#include <cmath>

#include <SDL.h>

#include "base/log.h"
#include "shellglue/wayland_window.h"
#include "shellglue/x11_window.h"

namespace shellglue {
namespace {

using namespace toolkit;

struct Size {
  int width = 0, height = 0;
};

// Rounds to whole units: 50.5 points at a scale of 1.5 are 75.75, so 76. The bounds come before
// the cast, because casting a huge float or NaN to int is undefined. Infinity becomes 32'000, and
// NaN -32'000, since fmax returns its other argument.
Size to_window_units(Vec2 points, float units_per_point) {
  const auto whole = [](float value) { return int(std::fmin(std::fmax(std::round(value), -32'000.f), 32'000.f)); };
  return {whole(points.x * units_per_point), whole(points.y * units_per_point)};
}

// An infinite size, NaN or zero in both directions means that there is no limit.
bool is_limit(Vec2 size) {
  return std::isfinite(size.x) && std::isfinite(size.y) && size != Vec2{};
}

// While the window was hidden, its screen may have been disconnected. Then it moves to the first one.
void move_window(SDL_Window* window, int x, int y) {
  SDL_Rect place{x, y, 0, 0}, area{};
  SDL_GetWindowSize(window, &place.w, &place.h);
  bool is_seen = false;
  // Counts down, so that `area` ends up holding screen 0. A screen whose bounds can't be read
  // counts as showing the window, which then stays where it was asked to be.
  for (int i = SDL_GetNumVideoDisplays(); i-- > 0;)
    is_seen |= SDL_GetDisplayUsableBounds(i, &area) != 0 || SDL_HasIntersection(&place, &area);
  if (!is_seen) place = area;  // the first screen's
  if (!x11::move(window, place.x, place.y)) SDL_SetWindowPosition(window, place.x, place.y);
}

void set_maximised(SDL_Window* window, bool maximised) {
  if (maximised)
    SDL_MaximizeWindow(window);
  else if (!x11::end_maximised(window))
    SDL_RestoreWindow(window);
}

void set_minimised(SDL_Window* window, bool minimised) {
  if (minimised)
    SDL_MinimizeWindow(window);
  else if (!x11::activate(window))
    SDL_RestoreWindow(window);
}

void focus(SDL_Window* window) {
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS) return;
  if (!x11::activate(window)) SDL_RaiseWindow(window);
}

// SDL takes a minimised window for hidden already, and would leave it in the taskbar.
void hide(SDL_Window* window) {
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_HIDDEN) return x11::withdraw(window);
  SDL_HideWindow(window);
}

// SDL forgets that a window was maximised before it went full screen, so this remembers it.
void set_full_screen(SDL_Window* window, bool full) {
  constexpr char WAS_MAXIMISED[] = "was_maximised";
  // The window's own address serves as a mark that isn't null. The flag has to be read before the
  // switch to full screen below.
  if (full)
    SDL_SetWindowData(window, WAS_MAXIMISED, SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED ? window : nullptr);
  SDL_SetWindowFullscreen(window, full ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  if (!full && SDL_GetWindowData(window, WAS_MAXIMISED)) SDL_MaximizeWindow(window);
}

}

void apply_viewport_command(WindowInputState& input, SDL_Window* window, const WindowCommand& command) {
  const float scale = input.units_per_point();
  // Computed for every kind, though only some use it. For OuterPosition and CursorPosition the two
  // are x and y.
  const auto [width, height] = to_window_units(command.vec, scale);
  switch (command.kind) {
  case WindowCommand::Title:
    return SDL_SetWindowTitle(window, command.text.c_str());
  case WindowCommand::Visible:
    return command.flag ? show_window(window) : hide(window);
  case WindowCommand::StartDrag:
    // start_move() of `wayland` returns true for any Wayland window, even if no button is held and
    // nothing moves. So X11 is tried only for other windows.
    if ((SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS) && !wayland::start_move(window)) x11::start_move(window);
    return;
  case WindowCommand::BeginResize:
    if (!wayland::start_resize(window, command.edge)) x11::start_resize(window, command.edge);
    return;
  case WindowCommand::OuterPosition:
    return move_window(window, width, height);
  case WindowCommand::InnerSize:
    // SDL refuses sizes below 1.
    return SDL_SetWindowSize(window, std::max(width, 1), std::max(height, 1));
  case WindowCommand::MinInnerSize:
    // SDL doesn't accept 0 here, so 1 by 1 stands for no minimum.
    return is_limit(command.vec) ? SDL_SetWindowMinimumSize(window, width, height)
                                 : SDL_SetWindowMinimumSize(window, 1, 1);
  case WindowCommand::MaxInnerSize:
    // No size from to_window_units() exceeds 32'000, so this maximum restricts none of them.
    return is_limit(command.vec) ? SDL_SetWindowMaximumSize(window, width, height)
                                 : SDL_SetWindowMaximumSize(window, 32'000, 32'000);
  case WindowCommand::Resizable:
    return SDL_SetWindowResizable(window, SDL_bool(command.flag));
  case WindowCommand::Minimized:
    // Noted at once, since the window manager acts later or not at all. refresh_viewport_info()
    // sets the same field from SDL's flags.
    input.window_info().minimized = command.flag;
    return set_minimised(window, command.flag);
  case WindowCommand::Maximized:
    input.window_info().maximized = command.flag;
    return set_maximised(window, command.flag);
  case WindowCommand::Fullscreen:
    return set_full_screen(window, command.flag);
  case WindowCommand::Decorations:
    return SDL_SetWindowBordered(window, SDL_bool(command.flag));
  case WindowCommand::Focus:
    return focus(window);
  case WindowCommand::Attention:
    SDL_FlashWindow(window, command.flag ? SDL_FLASH_UNTIL_FOCUSED : SDL_FLASH_CANCEL);
    return;
  case WindowCommand::RequestPaste:
    return input.paste();
  case WindowCommand::AlwaysOnTop:
    return x11::keep_at(window, x11::Level::Top, command.flag);
  case WindowCommand::AlwaysAtBottom:
    return x11::keep_at(window, x11::Level::Bottom, command.flag);
  case WindowCommand::EnableButtons:
    return x11::enable_buttons(window, command.buttons);
  case WindowCommand::Icon:
    return set_window_icon(window, command.icon);
  case WindowCommand::ResizeIncrements:
    return x11::set_resize_increments(window, width, height);
  case WindowCommand::Theme:
    return x11::set_frame_theme(window, command.text);
  case WindowCommand::CursorPosition:
    return SDL_WarpMouseInWindow(window, width, height);
  case WindowCommand::ConfineCursor:
    return SDL_SetWindowMouseGrab(window, SDL_bool(command.flag));
  case WindowCommand::LockCursor:
    if (SDL_SetRelativeMouseMode(SDL_bool(command.flag)) != 0) log::warn("shellglue", "LockCursor: {}", SDL_GetError());
    return;
  case WindowCommand::CursorVisible:
    // SDL takes 1 for shown and 0 for hidden, which is what the flag converts to.
    return void(SDL_ShowCursor(command.flag));
  case WindowCommand::MousePassthrough:
    return x11::let_mouse_through(window, command.flag);
  case WindowCommand::Close:
  case WindowCommand::CancelClose:
  case WindowCommand::Screenshot:
    return;
  }
}

void show_window(SDL_Window* window) {
  if (!x11::map(window)) SDL_ShowWindow(window);
}

void refresh_viewport_info(WindowInfo& info, SDL_Window* window, float units_per_point) {
  const uint32_t flags = SDL_GetWindowFlags(window);
  info.minimized = bool(flags & SDL_WINDOW_MINIMIZED);
  info.maximized = bool(flags & SDL_WINDOW_MAXIMIZED);
  info.fullscreen = bool(flags & SDL_WINDOW_FULLSCREEN);
  info.focused = bool(flags & SDL_WINDOW_INPUT_FOCUS);
  info.title = SDL_GetWindowTitle(window);

  // If SDL can't tell the borders they stay 0, and the outer rectangle equals the inner one.
  int x = 0, y = 0, width = 0, height = 0, top = 0, left = 0, bottom = 0, right = 0;
  SDL_GetWindowPosition(window, &x, &y);
  SDL_GetWindowSize(window, &width, &height);
  SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
  const auto points = [units_per_point](int a, int b) { return Vec2{float(a), float(b)} / units_per_point; };
  info.inner_rect.reset();
  info.outer_rect.reset();
  // A minimised window gets no rectangles, so the old ones must not stay either.
  if (!*info.minimized) {
    info.inner_rect = Rect{points(x, y), points(x + width, y + height)};
    // The borders are in window units too, so they are added before the division. With y = 100, a
    // top border of 30 and a scale of 2, the outer rectangle starts at 35 and the inner one at 50.
    info.outer_rect = Rect{points(x - left, y - top), points(x + width + right, y + height + bottom)};
  }
}

void set_window_icon(SDL_Window* window, const drawcore::RgbaImage& icon) {
  if (icon.pixels.empty()) return x11::remove_icon(window);
  auto* pixels = const_cast<drawcore::Colour*>(icon.pixels.data());  // SDL copies them
  // The surface only borrows the pixels, so `icon` has to outlive it, and freeing it leaves them
  // alone. A row takes 4 bytes per pixel: 128 for a width of 32.
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(pixels, int(icon.width), int(icon.height), 32,
                                                            int(icon.width) * 4, SDL_PIXELFORMAT_RGBA32);
  if (!surface) return log::warn("shellglue", "the window's icon: {}", SDL_GetError());
  SDL_SetWindowIcon(window, surface);
  SDL_FreeSurface(surface);
}

}
