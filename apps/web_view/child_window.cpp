#include "web_view/child_window.h"

#include <algorithm>

#include <X11/extensions/shape.h>
#include <gdk/gdkx.h>
#include <gtk/gtkx.h>

namespace web_view {
namespace {

enum XEmbed : long { EMBEDDED_NOTIFY = 0, WINDOW_ACTIVATE = 1, WINDOW_DEACTIVATE = 2, FOCUS_IN = 4 };

Display* display() {
  return gdk_x11_get_default_xdisplay();
}

Window focused_window() {
  Window focus = 0;
  int revert = 0;
  XGetInputFocus(display(), &focus, &revert);
  return focus;
}

void send_xembed(Window plug, XEmbed message, long detail = 0) {
  XEvent event{.xclient = {.type = ClientMessage,
                           .window = plug,
                           .message_type = XInternAtom(display(), "_XEMBED", False),
                           .format = 32,
                           .data = {.l = {CurrentTime, message, 0, detail}}}};
  XSendEvent(display(), plug, False, NoEventMask, &event);
}

void send_key(Window to, const GdkEventKey& key) {
  const bool is_press = key.type == GDK_KEY_PRESS;
  XEvent event{.xkey = {.type = is_press ? KeyPress : KeyRelease,
                        .window = to,
                        .root = DefaultRootWindow(display()),
                        .time = key.time,
                        .state = key.state & 0xFFFF,
                        .keycode = key.hardware_keycode,
                        .same_screen = True}};
  XSendEvent(display(), to, False, is_press ? KeyPressMask : KeyReleaseMask, &event);
}

}

ChildWindow::ChildWindow(uint64_t parent, GtkWidget* content, bool takes_keyboard)
    : parent_(parent), takes_keyboard_(takes_keyboard) {
  gdk_x11_display_error_trap_push(gdk_display_get_default());  // never popped: the parent may disappear at any moment
  GtkWidget* plug = gtk_plug_new(0);
  g_signal_connect(plug, "destroy", G_CALLBACK(gtk_main_quit), nullptr);
  g_signal_connect_swapped(plug, "key-press-event", G_CALLBACK(on_key), this);
  g_signal_connect_swapped(plug, "key-release-event", G_CALLBACK(on_key), this);
  g_signal_connect_swapped(plug, "scroll-event", G_CALLBACK(on_unused_scroll), this);
  g_signal_connect_swapped(content, "button-press-event", G_CALLBACK(on_press), this);
  gtk_container_add(GTK_CONTAINER(plug), content);
  gtk_widget_show_all(plug);
  gtk_widget_grab_focus(content);
  window_ = gtk_plug_get_id(GTK_PLUG(plug));
  XReparentWindow(display(), window_, parent_, 0, 0);
  if (takes_keyboard_) {
    XSelectInput(display(), parent_, FocusChangeMask);
    gdk_window_add_filter(nullptr, on_event, this);
  }
  send_xembed(window_, EMBEDDED_NOTIFY, long(parent_));
}

void ChildWindow::show(const platform::WebPlace& place) {
  box_ = place.box;
  const auto shape = [&](const platform::PixelBox& box, int operation) {
    XRectangle area{short(box.x), short(box.y), uint16_t(box.width), uint16_t(box.height)};
    XShapeCombineRectangles(display(), window_, ShapeBounding, 0, 0, &area, 1, operation, Unsorted);
  };
  shape(place.visible, ShapeSet);
  for (const platform::PixelBox& cover : place.covers) shape(cover, ShapeSubtract);
  XMoveResizeWindow(display(), window_, box_.x, box_.y, std::max(box_.width, 1), std::max(box_.height, 1));
  if (std::exchange(is_shown_, true)) return;
  XMapRaised(display(), window_);
  if (takes_keyboard_) take_keyboard_from_parent();
}

void ChildWindow::hide() {
  release_keyboard();
  XUnmapWindow(display(), window_);
  is_shown_ = false;
}

void ChildWindow::release_keyboard() {
  is_released_ = true;
  if (has_keyboard()) XSetInputFocus(display(), parent_, RevertToParent, CurrentTime);
  send_xembed(window_, WINDOW_DEACTIVATE);
}

bool ChildWindow::has_keyboard() const {
  return focused_window() == window_;
}

void ChildWindow::take_keyboard() {
  is_released_ = false;
  XSetInputFocus(display(), window_, RevertToParent, CurrentTime);
  send_xembed(window_, WINDOW_ACTIVATE);
  send_xembed(window_, FOCUS_IN);
}

void ChildWindow::take_keyboard_from_parent() {
  const Window focus = focused_window();
  if (focus == parent_ || focus == PointerRoot) take_keyboard();  // never takes it from another program
}

// When the user comes back from another program, or clicks on the window's title, the desktop gives the keyboard to the
// parent. So the page takes it back, unless the client itself has taken it from the page.
GdkFilterReturn ChildWindow::on_event(void* event, GdkEvent*, void* self) {
  const XFocusChangeEvent& change = static_cast<const XEvent*>(event)->xfocus;
  auto* window = static_cast<ChildWindow*>(self);
  const bool has_come_back = change.type == FocusIn && change.window == window->parent_ &&
                             change.mode != NotifyUngrab && (change.detail != NotifyInferior || !window->is_released_);
  if (has_come_back && window->is_shown_) window->take_keyboard_from_parent();
  return GDK_FILTER_CONTINUE;
}

gboolean ChildWindow::on_press(ChildWindow* window) {
  if (!window->has_keyboard()) window->take_keyboard();
  return false;
}

// While the parent has the focus, X11 gives its keys to the child under the pointer, which sends them back. Escape goes
// to both. If the page only got the keyboard by a click, Escape also gives the keyboard back to the parent.
gboolean ChildWindow::on_key(ChildWindow* window, GdkEventKey* key) {
  const bool is_ours = window->has_keyboard();
  const bool is_escape = key->keyval == GDK_KEY_Escape;
  if (!is_ours || is_escape) send_key(window->parent_, *key);
  if (is_ours && is_escape && key->type == GDK_KEY_RELEASE && !window->takes_keyboard_) window->release_keyboard();
  return !is_ours;
}

// A page that doesn't use the wheel passes it on, so that the list around it scrolls.
gboolean ChildWindow::on_unused_scroll(ChildWindow* window, GdkEventScroll* scroll) {
  if (scroll->direction != GDK_SCROLL_UP && scroll->direction != GDK_SCROLL_DOWN) return false;
  const int x = window->box_.x + int(scroll->x), y = window->box_.y + int(scroll->y);
  XEvent move{.xmotion = {.type = MotionNotify, .window = window->parent_, .x = x, .y = y, .same_screen = True}};
  XSendEvent(display(), window->parent_, False, PointerMotionMask, &move);
  XEvent notch{.xbutton = {.type = ButtonPress,
                           .window = window->parent_,
                           .time = scroll->time,
                           .x = x,
                           .y = y,
                           .button = unsigned(scroll->direction == GDK_SCROLL_UP ? Button4 : Button5),
                           .same_screen = True}};
  XSendEvent(display(), window->parent_, False, ButtonPressMask, &notch);
  return true;
}

}
