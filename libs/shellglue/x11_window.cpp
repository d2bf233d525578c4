#include "shellglue/x11_window.h"

#include <array>

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>

#include "base/log.h"
#include "shellglue/x11_event.h"

namespace shellglue::x11 {
namespace {

struct Native {
  Display* display = nullptr;
  Window window = 0;
  explicit operator bool() const { return display; }
};

Native native(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return {};
  return {info.info.x11.display, info.info.x11.window};
}

// The window manager sees the button come up, SDL doesn't: it would ignore the next press.
void release_button(const Native& on) {
  XEvent event{};
  event.xbutton.type = ButtonRelease;
  event.xbutton.window = on.window;
  event.xbutton.root = DefaultRootWindow(on.display);
  event.xbutton.button = Button1;
  event.xbutton.same_screen = 1;
  XSendEvent(on.display, on.window, 0, ButtonReleaseMask, &event);
}

// _NET_WM_MOVERESIZE, from where the pointer is now.
void hand_over_pointer(SDL_Window* window, long direction) {
  const Native on = native(window);
  if (!on) return log::warn("shellglue", "the window can't be dragged here");
  const Window root = DefaultRootWindow(on.display);
  Window parent, child;
  int root_x = 0, root_y = 0, x = 0, y = 0;
  unsigned held = 0;
  XQueryPointer(on.display, on.window, &parent, &child, &root_x, &root_y, &x, &y, &held);
  if (!(held & Button1Mask)) return;  // it came up in the meantime: the window would stick to the pointer

  XUngrabPointer(on.display, CurrentTime);
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = on.window;
  event.xclient.message_type = XInternAtom(on.display, "_NET_WM_MOVERESIZE", 0);
  event.xclient.format = 32;
  const std::array<long, 5> words{root_x, root_y, direction, Button1, 1};
  std::ranges::copy(words, event.xclient.data.l);
  XSendEvent(on.display, root, 0, SubstructureRedirectMask | SubstructureNotifyMask, &event);
  release_button(on);
  XFlush(on.display);
}

}

std::optional<uint64_t> pressed_keysym(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || (native->type != KeyPress && native->type != KeyRelease)) return {};
  XKeyEvent key = native->xkey;
  KeySym keysym = 0;
  XLookupString(&key, nullptr, 0, &keysym, nullptr);
  return keysym;
}

std::optional<bool> right_alt_writes(uint64_t keysym) {
  if (keysym == XK_ISO_Level3_Shift) return true;
  if (keysym == XK_Alt_R || keysym == XK_Meta_R) return false;
  return {};
}

std::optional<bool> files_hovering(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || native->type != ClientMessage) return {};
  Display* display = native->xclient.display;
  static const Atom enter = XInternAtom(display, "XdndEnter", 0), leave = XInternAtom(display, "XdndLeave", 0),
                    drop = XInternAtom(display, "XdndDrop", 0);
  if (native->xclient.message_type == enter) return true;
  if (native->xclient.message_type == leave || native->xclient.message_type == drop) return false;
  return {};
}

void start_move(SDL_Window* window) {
  hand_over_pointer(window, 8);
}

void start_resize(SDL_Window* window, toolkit::ResizeEdge edge) {
  // By the order of ResizeEdge: north, south, east, west, the corners.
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

void* native_handle(SDL_Window* window) {
  return reinterpret_cast<void*>(native(window).window);
}

}
