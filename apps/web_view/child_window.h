#pragma once

#include <cstdint>

#include <gtk/gtk.h>

#include "platform/web_view.h"

namespace web_view {

// A GTK plug inside the client's X11 window. The client doesn't support XEmbed, so this class also plays the socket's
// part.
class ChildWindow {
 public:
  ChildWindow(uint64_t parent, GtkWidget* content, bool takes_keyboard);
  ChildWindow(const ChildWindow&) = delete;

  void show(const platform::WebPlace&);
  void hide();
  void release_keyboard();

 private:
  bool has_keyboard() const;
  void take_keyboard();
  void take_keyboard_from_parent();
  static GdkFilterReturn on_event(void* event, GdkEvent*, void* self);
  static gboolean on_press(ChildWindow*);
  static gboolean on_key(ChildWindow*, GdkEventKey*);
  static gboolean on_unused_scroll(ChildWindow*, GdkEventScroll*);

  const unsigned long parent_;
  const bool takes_keyboard_;
  unsigned long window_ = 0;
  platform::PixelBox box_;
  bool is_shown_ = false, is_released_ = false;
};

}
