#pragma once

#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <xcb/xcb.h>

#include "platform/capture/stream.h"

// Shared by the listing and the capture of screens. Uses xcb, since in Xlib a window that vanishes is a fatal error.
namespace capture::x11 {

struct Free {
  void operator()(void* memory) const { std::free(memory); }
};
template <class T> using Owned = std::unique_ptr<T, Free>;

struct Area {
  int x = 0, y = 0;
  Size size;

  bool overlaps(const Area&) const;
};

struct Monitor {
  xcb_atom_t id = 0;
  uint32_t output = 0;  // of RandR; 0: it has none
  Area area;
};

class Connection {
 public:
  static std::optional<Connection> open();

  operator xcb_connection_t*() const { return connection_.get(); }
  xcb_window_t root() const { return root_; }

  // ask(xcb_get_geometry, xcb_get_geometry_reply, window). Null: the server refused.
  template <class Request, class Await, class... Arguments> auto ask(Request request, Await await,
                                                                     Arguments... arguments) const {
    xcb_generic_error_t* error = nullptr;
    auto* reply = await(*this, request(*this, arguments...), &error);
    std::free(error);
    return Owned<std::remove_pointer_t<decltype(reply)>>(reply);
  }

  bool has(xcb_extension_t&) const;  // check it first: a request to a missing extension closes the connection
  std::optional<std::vector<Monitor>> monitors() const;

 private:
  std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> connection_{nullptr, xcb_disconnect};
  xcb_window_t root_ = 0;
};

bool is_within_capture_limit(Size);

}
