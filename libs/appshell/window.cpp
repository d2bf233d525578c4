#include "appshell/window.h"

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include <SDL.h>

#include "platform/folders.h"
#include "platform/input_method.h"
#include "shellglue/window_commands.h"
#include "shellglue/x11_window.h"

namespace appshell {
namespace {

constexpr std::pair<const char*, const char*> HINTS[]{
    {SDL_HINT_NO_SIGNAL_HANDLERS, "1"},
    {SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1"},
    {SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"},
    {SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"},  // the click that raises the window counts
    {SDL_HINT_TOUCH_MOUSE_EVENTS, "0"},        // our own code moves the pointer with the first finger
    {SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1"},
    {SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0"},
    {SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"},
};

// Prefers X11, also through XWayland, since windows of other processes can only be embedded there.
bool start_video() {
  for (const auto& [hint, value] : HINTS) SDL_SetHint(hint, value);
  if (!std::getenv("SDL_VIDEODRIVER")) {
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11");
    if (SDL_Init(SDL_INIT_VIDEO) == 0) return true;
    // If SDL chooses by itself, it may end up with a driver that shows nothing.
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "wayland");
    if (SDL_Init(SDL_INIT_VIDEO) == 0) return true;
    SDL_SetError("there is no display: neither DISPLAY nor WAYLAND_DISPLAY leads to one");
    return false;
  }
  return SDL_Init(SDL_INIT_VIDEO) == 0;
}

bool will_use_x11() {
  const char* const driver = std::getenv("SDL_VIDEODRIVER");
  return std::getenv("DISPLAY") && (!driver || std::string_view(driver) == "x11");
}

std::vector<WindowPlace> work_areas() {
  std::vector<WindowPlace> areas;
  for (int i = 0; i < SDL_GetNumVideoDisplays(); ++i) {
    SDL_Rect area;
    if (SDL_GetDisplayUsableBounds(i, &area) == 0) areas.push_back({area.x, area.y, area.w, area.h});
  }
  return areas;
}

WindowPlace first_place(const WindowOptions& options, std::pair<int, int> size) {
  const std::vector<WindowPlace> areas = work_areas();
  if (const auto wanted = options.place ? options.place(areas) : std::nullopt) return *wanted;
  if (areas.empty()) return {int(SDL_WINDOWPOS_CENTERED), int(SDL_WINDOWPOS_CENTERED), size.first, size.second};
  // In the middle of the free area, not of the screen: beside a panel the window manager would move the window, which
  // SDL may not notice.
  const WindowPlace& room = areas.front();
  const int width = std::min(size.first, room.width), height = std::min(size.second, room.height);
  return {room.x + (room.width - width) / 2, room.y + (room.height - height) / 2, width, height};
}

// With a large scale, the least size may be larger than the screen, and the window's own buttons would be out of reach.
void set_least_size(SDL_Window* window, int width, int height) {
  for (const WindowPlace& area : work_areas()) {
    width = std::min(width, area.width);
    height = std::min(height, area.height);
  }
  if (width > 0 && height > 0) SDL_SetWindowMinimumSize(window, width, height);
}

// Our window input talks to that input method itself. So SDL is told to look for the other one, which isn't there.
void keep_sdl_from(input_method::Daemon daemon) {
  if (daemon == input_method::Daemon::Ibus) setenv("SDL_IM_MODULE", "fcitx", 1);
  if (daemon != input_method::Daemon::Fcitx) return;
  setenv("SDL_IM_MODULE", "ibus", 1);
  setenv("IBUS_ADDRESS", "/dev/null", 1);  // a file with the address; other programs ask fcitx anyway
}

// On a full disk Mesa's cache of shaders crashes the program.
bool has_room_for_shaders() {
  constexpr uintmax_t ENOUGH = 16 << 20;
  std::error_code unknown;
  const auto disk = std::filesystem::space(folders::cache().parent_path(), unknown);
  return unknown || disk.available >= ENOUGH;
}

struct WantedContext {
  int major, minor, profile;
};
constexpr WantedContext CONTEXTS[]{{3, 3, SDL_GL_CONTEXT_PROFILE_CORE},
                                   {2, 1, 0},
                                   {3, 0, SDL_GL_CONTEXT_PROFILE_ES},
                                   {2, 0, SDL_GL_CONTEXT_PROFILE_ES}};

}

void Window::prepare(const WindowOptions& options) {
  if (!options.app_id.empty()) setenv("SDL_VIDEO_X11_WMCLASS", options.app_id.c_str(), 0);
  if (will_use_x11()) keep_sdl_from(input_method::spoken_to());
  if (!has_room_for_shaders()) setenv("MESA_SHADER_CACHE_DISABLE", "true", 0);
}

// Uses EGL if the system has it. With GLX, SDL creates another window and context only to find out what is supported.
base::Result<std::unique_ptr<Window>> Window::open(const WindowOptions& options, float scale) {
  SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
  if (auto window = try_open(options, scale)) return window;
  SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "0");
  return try_open(options, scale);
}

base::Result<std::unique_ptr<Window>> Window::try_open(const WindowOptions& options, float scale) {
  const auto failed = [](const char* what) {
    return std::unexpected(base::Error{std::string(what) + ": " + SDL_GetError()});
  };
  std::unique_ptr<Window> window(new Window);
  if (!start_video()) return failed("no screen to show a window on");
  shellglue::x11::survive_errors();

  const auto pixels = [scale](float points) { return std::max(1, int(std::lround(points * scale))); };
  const uint32_t flags = SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI |
                         (options.decorations ? 0 : SDL_WINDOW_BORDERLESS);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  const WindowPlace place = first_place(options, {pixels(options.size.x), pixels(options.size.y)});
  window->window_ = SDL_CreateWindow(options.title.c_str(), place.x, place.y, place.width, place.height,
                                     flags | (place.maximized ? SDL_WINDOW_MAXIMIZED : 0));
  if (!window->window_) return failed("the window can't be made");
  SDL_StartTextInput();  // SDL does this itself only if a keyboard is already plugged in
  if (options.min_size.x > 0 && options.min_size.y > 0)
    set_least_size(window->window_, pixels(options.min_size.x), pixels(options.min_size.y));
  shellglue::set_window_icon(window->window_, options.icon);
  shellglue::x11::keep_contents_on_resize(window->window_);
  if (!window->create_context()) return failed("OpenGL");
  window->paced_ = options.paced;
  return window;
}

bool Window::create_context() {
  for (const auto& [major, minor, profile] : CONTEXTS) {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, major);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, minor);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, profile);
    context_ = SDL_GL_CreateContext(window_);
    if (context_) return true;
  }
  return false;
}

Window::~Window() {
  if (context_) SDL_GL_DeleteContext(context_);
  if (window_) SDL_DestroyWindow(window_);
  SDL_Quit();
}

void Window::leave_thread() const {
  SDL_GL_MakeCurrent(window_, nullptr);
}

base::Result<void> Window::enter_thread() const {
  if (SDL_GL_MakeCurrent(window_, context_) != 0)
    return std::unexpected(base::Error{std::string("OpenGL: ") + SDL_GetError()});
  SDL_GL_SetSwapInterval(paced_ ? 1 : 0);
  return {};
}

drawcore::PixelSize Window::pixels() const {
  int width = 0, height = 0;
  SDL_GL_GetDrawableSize(window_, &width, &height);
  return {uint32_t(std::max(width, 0)), uint32_t(std::max(height, 0))};
}

std::chrono::nanoseconds Window::frame_interval() const {
  if (!paced_) return {};
  SDL_DisplayMode mode{};
  SDL_GetWindowDisplayMode(window_, &mode);
  constexpr int USUAL = 60;
  return std::chrono::nanoseconds(std::chrono::seconds(1)) / (mode.refresh_rate > 0 ? mode.refresh_rate : USUAL);
}

void Window::swap() const {
  SDL_GL_SwapWindow(window_);
}

}
