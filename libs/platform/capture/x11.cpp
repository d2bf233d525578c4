#include "platform/capture/x11.h"

#include <xcb/randr.h>

namespace capture::x11 {

bool Area::overlaps(const Area& other) const {
  return x < other.x + int(other.size.width) && other.x < x + int(size.width) && y < other.y + int(other.size.height) &&
         other.y < y + int(size.height);
}

std::optional<Connection> Connection::open() {
  Connection x;
  int number = 0;
  x.connection_.reset(xcb_connect(nullptr, &number));
  if (xcb_connection_has_error(x)) return {};
  auto screen = xcb_setup_roots_iterator(xcb_get_setup(x));
  while (number-- > 0) xcb_screen_next(&screen);
  x.root_ = screen.data->root;
  return x;
}

bool Connection::has(xcb_extension_t& extension) const {
  const auto* found = xcb_get_extension_data(*this, &extension);
  return found && found->present;
}

std::optional<std::vector<Monitor>> Connection::monitors() const {
  if (!has(xcb_randr_id)) return {};
  const auto reply = ask(xcb_randr_get_monitors, xcb_randr_get_monitors_reply, root_, /* active ones */ true);
  if (!reply) return {};
  std::vector<Monitor> monitors;
  for (auto at = xcb_randr_get_monitors_monitors_iterator(reply.get()); at.rem > 0; xcb_randr_monitor_info_next(&at))
    monitors.push_back({.id = at.data->name,
                        .output = at.data->nOutput > 0 ? *xcb_randr_monitor_info_outputs(at.data) : 0,
                        .area = {at.data->x, at.data->y, {at.data->width, at.data->height}}});
  return monitors;
}

bool is_within_capture_limit(Size size) {
  return size.width >= 1 && size.width <= 7680 && size.height >= 1 && size.height <= 4320;
}

}
