#pragma once

#include <cstdint>
#include <string>

#include "platform/capture/testing/x_server.h"
#include "platform/capture/x11.h"

namespace capture::testing {

// An invisible X server for this process (its DISPLAY), with a black screen and no window manager.
class X11Desktop {
 public:
  explicit X11Desktop(Size);

  uint32_t open_window(const std::string& title, const x11::Area&, uint32_t rgb);
  void paint(uint32_t window, uint32_t rgb);
  void stop_painting(uint32_t window);                                 // until the next paint(), like a busy program
  void write(uint32_t window, int x, int y, const std::string& line);  // black on white, in letters of 6 by 13
  void resize(uint32_t window, Size);
  void set_mapped(uint32_t window, bool);
  void destroy(uint32_t window);
  void move_pointer(int x, int y);
  void switch_to(uint32_t window);  // like Alt+Tab: the desktop has the keyboard for a moment before the window gets it

 private:
  const XServer server_;
  const x11::Connection x_;
};

}
