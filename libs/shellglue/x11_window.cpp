#include "shellglue/x11_window.h"

#include <algorithm>
#include <array>

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xcursor/Xcursor.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/shape.h>
#include <X11/keysym.h>

#include "base/log.h"
#include "shellglue/x11_event.h"

namespace shellglue::x11 {
namespace {

struct Native {
  Display* display = nullptr;
  Window window = 0;
  explicit operator bool() const { return display; }
  Atom atom(const char* name) const { return XInternAtom(display, name, 0); }
};

Native native(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return {};
  return {info.info.x11.display, info.info.x11.window};
}

// None: its screen has no window manager.
Native managed(SDL_Window* window) {
  const Native on = native(window);
  XWindowAttributes root{};
  if (on) XGetWindowAttributes(on.display, DefaultRootWindow(on.display), &root);
  return root.all_event_masks & SubstructureRedirectMask ? on : Native();
}

// None: the window is on all workspaces, or hidden.
std::optional<long> workspace_of(const Native& on) {
  constexpr unsigned long ALL = 0xFFFFFFFF;
  Atom type = 0;
  int format = 0;
  unsigned long count = 0, rest = 0;
  unsigned char* value = nullptr;
  XGetWindowProperty(on.display, on.window, on.atom("_NET_WM_DESKTOP"), 0, 1, 0, XA_CARDINAL, &type, &format, &count,
                     &rest, &value);
  const auto number = count == 1 ? *reinterpret_cast<unsigned long*>(value) & ALL : ALL;
  if (value) XFree(value);
  return number == ALL ? std::nullopt : std::optional(long(number));
}

// Tells SDL that the button was released. Only the window manager sees the real release, and SDL would ignore the next
// press.
void release_button(const Native& on) {
  XEvent event{};
  event.xbutton.type = ButtonRelease;
  event.xbutton.window = on.window;
  event.xbutton.root = DefaultRootWindow(on.display);
  event.xbutton.button = Button1;
  event.xbutton.same_screen = 1;
  XSendEvent(on.display, on.window, 0, ButtonReleaseMask, &event);
}

void tell_window_manager(const Native& on, const char* what, const std::array<long, 5>& words) {
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = on.window;
  event.xclient.message_type = on.atom(what);
  event.xclient.format = 32;
  std::ranges::copy(words, event.xclient.data.l);
  XSendEvent(on.display, DefaultRootWindow(on.display), 0, SubstructureRedirectMask | SubstructureNotifyMask, &event);
}

// Sends _NET_WM_MOVERESIZE with the pointer's place.
void hand_over_pointer(SDL_Window* window, long direction) {
  const Native on = native(window);
  if (!on) return log::warn("shellglue", "the window can't be dragged here");
  Window parent, child;
  int root_x = 0, root_y = 0, x = 0, y = 0;
  unsigned held = 0;
  XQueryPointer(on.display, on.window, &parent, &child, &root_x, &root_y, &x, &y, &held);
  if (!(held & Button1Mask)) return;  // already released: the window would stick to the pointer

  XUngrabPointer(on.display, CurrentTime);
  tell_window_manager(on, "_NET_WM_MOVERESIZE", {root_x, root_y, direction, Button1, 1});
  release_button(on);
  XFlush(on.display);
}

}

void survive_errors() {
  XSetErrorHandler([](Display* display, XErrorEvent* error) {
    char text[200];
    XGetErrorText(display, error->error_code, text, sizeof text);
    log::warn("shellglue", "X11: {} (request {}.{})", text, error->request_code, error->minor_code);
    return 0;
  });
}

std::optional<input_method::Key> pressed_key(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || (native->type != KeyPress && native->type != KeyRelease)) return {};
  XKeyEvent key = native->xkey;
  KeySym keysym = 0;
  XLookupString(&key, nullptr, 0, &keysym, nullptr);
  return input_method::Key{uint32_t(keysym), key.keycode, key.state, key.type == KeyPress};
}

std::optional<uint32_t> key_time(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || (native->type != KeyPress && native->type != KeyRelease)) return {};
  return uint32_t(native->xkey.time);
}

std::optional<std::set<uint32_t>> held_keys(const SDL_Event& event) {
  constexpr uint32_t FIRST = 8, COUNT = 256;  // the first byte has no meaning
  const XEvent* native = x11_event(event);
  if (!native || native->type != KeymapNotify) return {};
  std::set<uint32_t> held;
  for (uint32_t code = FIRST; code < COUNT; ++code)
    if (native->xkeymap.key_vector[code / 8] >> (code % 8) & 1) held.insert(code);
  return held;
}

std::optional<screen_reader::KeyStroke> key_stroke(const SDL_Event& event) {
  const auto key = pressed_key(event);
  if (!key) return {};
  const char* name = XKeysymToString(key->keysym);
  return screen_reader::KeyStroke{.is_pressed = key->pressed,
                                  .symbol = int32_t(key->keysym),
                                  .code = int32_t(key->code),
                                  .modifiers = key->modifiers,
                                  .time = uint32_t(x11_event(event)->xkey.time),
                                  .text = name ? name : ""};
}

std::optional<bool> right_alt_writes(uint64_t keysym) {
  if (keysym == XK_ISO_Level3_Shift) return true;
  if (keysym == XK_Alt_R || keysym == XK_Meta_R) return false;
  return {};
}

std::optional<uint32_t> pointer_time(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native) return {};
  const bool is_button = native->type == ButtonPress || native->type == ButtonRelease;
  if (!is_button && native->type != MotionNotify && native->type != EnterNotify) return {};
  const Time time = is_button                      ? native->xbutton.time
                    : native->type == MotionNotify ? native->xmotion.time
                                                   : native->xcrossing.time;
  return time == CurrentTime ? std::nullopt : std::optional(uint32_t(time));  // none: a program has made up the event
}

std::optional<toolkit::Vec2> pointer_movement(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || native->type != MotionNotify) return {};
  return toolkit::Vec2{float(native->xmotion.x), float(native->xmotion.y)};
}

std::optional<PointerEntry> pointer_entry(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || native->type != EnterNotify) return {};
  const XCrossingEvent& crossing = native->xcrossing;
  if (crossing.mode != NotifyNormal) return {};  // only caused by the window manager's grab for a press
  return PointerEntry{{float(crossing.x), float(crossing.y)}, crossing.detail == NotifyInferior};
}

void start_move(SDL_Window* window) {
  hand_over_pointer(window, 8);
}

void start_resize(SDL_Window* window, toolkit::ResizeEdge edge) {
  // In the order of ResizeEdge: north, south, east, west, the corners.
  constexpr long DIRECTION[]{1, 5, 3, 7, 2, 4, 0, 6};
  hand_over_pointer(window, DIRECTION[size_t(edge)]);
}

void keep_contents_on_resize(SDL_Window* window) {
  const Native on = native(window);
  if (!on) return;
  XSetWindowAttributes wanted{};
  wanted.background_pixmap = None;
  wanted.bit_gravity = NorthWestGravity;
  XChangeWindowAttributes(on.display, on.window, CWBackPixmap | CWBitGravity, &wanted);
}

void keep_at(SDL_Window* window, Level level, bool is_on) {
  const Native on = native(window);
  if (!on) return;
  const Atom state = on.atom(level == Level::Top ? "_NET_WM_STATE_ABOVE" : "_NET_WM_STATE_BELOW");
  tell_window_manager(on, "_NET_WM_STATE", {is_on, long(state), 0, 1, 0});
}

void enable_buttons(SDL_Window* window, toolkit::WindowButtons buttons) {
  constexpr long FUNCTIONS_AND_FRAME = 3, RESIZE = 2, MOVE = 4, MINIMIZE = 8, MAXIMIZE = 16, CLOSE = 32;
  const Native on = native(window);
  if (!on) return;
  const long functions =
      RESIZE | MOVE | buttons.minimize * MINIMIZE | buttons.maximize * MAXIMIZE | buttons.close * CLOSE;
  const std::array<long, 5> hints{FUNCTIONS_AND_FRAME, functions,
                                  !(SDL_GetWindowFlags(window) & SDL_WINDOW_BORDERLESS)};
  const Atom name = on.atom("_MOTIF_WM_HINTS");
  XChangeProperty(on.display, on.window, name, name, 32, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(hints.data()), hints.size());
}

void set_resize_increments(SDL_Window* window, int width, int height) {
  const Native on = native(window);
  if (!on) return;
  XSizeHints hints{};
  long supplied = 0;
  XGetWMNormalHints(on.display, on.window, &hints, &supplied);
  hints.flags = width > 0 && height > 0 ? hints.flags | PResizeInc : hints.flags & ~PResizeInc;
  hints.width_inc = width;
  hints.height_inc = height;
  XSetWMNormalHints(on.display, on.window, &hints);
}

void set_frame_theme(SDL_Window* window, std::string_view variant) {
  const Native on = native(window);
  if (!on) return;
  const Atom name = on.atom("_GTK_THEME_VARIANT");
  if (variant.empty()) return void(XDeleteProperty(on.display, on.window, name));
  XChangeProperty(on.display, on.window, name, on.atom("UTF8_STRING"), 8, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(variant.data()), int(variant.size()));
}

bool map(SDL_Window* window) {
  const Native on = managed(window);
  if (!on) return false;
  XMapRaised(on.display, on.window);
  XFlush(on.display);
  return true;
}

// Acts like a pager. If a window asks for itself, some window managers only mark it as urgent.
bool activate(SDL_Window* window) {
  constexpr long BY_PAGER = 2;
  const Native on = managed(window);
  if (!on) return false;
  if (const auto workspace = workspace_of(on))
    tell_window_manager({on.display, DefaultRootWindow(on.display)}, "_NET_CURRENT_DESKTOP", {*workspace});
  tell_window_manager(on, "_NET_ACTIVE_WINDOW", {BY_PAGER});
  XFlush(on.display);
  return true;
}

bool move(SDL_Window* window, int x, int y) {
  const Native on = managed(window);
  if (!on) return false;
  XMoveWindow(on.display, on.window, x, y);
  XFlush(on.display);
  return true;
}

bool end_maximised(SDL_Window* window) {
  const Native on = managed(window);
  if (!on) return false;
  tell_window_manager(
      on, "_NET_WM_STATE",
      {0, long(on.atom("_NET_WM_STATE_MAXIMIZED_VERT")), long(on.atom("_NET_WM_STATE_MAXIMIZED_HORZ")), 1});
  XFlush(on.display);
  return true;
}

// SDL reads the property whenever it changes. Appending nothing also counts as a change.
void read_state_again(SDL_Window* window) {
  const Native on = native(window);
  if (!on) return;
  XChangeProperty(on.display, on.window, on.atom("_NET_WM_STATE"), XA_ATOM, 32, PropModeAppend, nullptr, 0);
  XFlush(on.display);
}

void withdraw(SDL_Window* window) {
  const Native on = native(window);
  if (!on) return;
  XWithdrawWindow(on.display, on.window, DefaultScreen(on.display));
  XFlush(on.display);
}

void remove_icon(SDL_Window* window) {
  if (const Native on = native(window)) XDeleteProperty(on.display, on.window, on.atom("_NET_WM_ICON"));
}

void let_mouse_through(SDL_Window* window, bool through) {
  const Native on = native(window);
  if (!on) return;
  if (through)
    XShapeCombineRectangles(on.display, on.window, ShapeInput, 0, 0, nullptr, 0, ShapeSet, Unsorted);
  else
    XShapeCombineMask(on.display, on.window, ShapeInput, 0, 0, None, ShapeSet);
}

SDL_Cursor* themed_cursor(SDL_Window* window, const char* name) {
  const Native on = native(window);
  if (!on) return nullptr;
  XcursorImage* const image =
      XcursorLibraryLoadImage(name, XcursorGetTheme(on.display), XcursorGetDefaultSize(on.display));
  if (!image) return nullptr;
  SDL_Surface* const picture = SDL_CreateRGBSurfaceWithFormatFrom(image->pixels, int(image->width), int(image->height),
                                                                  32, int(image->width) * 4, SDL_PIXELFORMAT_ARGB8888);
  SDL_Cursor* const cursor = picture ? SDL_CreateColorCursor(picture, int(image->xhot), int(image->yhot)) : nullptr;
  SDL_FreeSurface(picture);
  XcursorImageDestroy(image);
  return cursor;
}

void* native_handle(SDL_Window* window) {
  return reinterpret_cast<void*>(native(window).window);
}

}
