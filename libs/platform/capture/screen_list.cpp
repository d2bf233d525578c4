/*
 * Lists what can be captured on an X11 desktop: first the monitors, then the windows from the
 * topmost down. list_screens() opens one connection and lends it to the helpers, which ask the
 * server and turn a failed reply into an empty or false result. So a missing name or property
 * costs at most one entry. The whole list fails only if the server, the monitors or the windows
 * can't be reached.
 */
#include <algorithm>

#include <xcb/randr.h>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "platform/capture/screens.h"
#include "platform/capture/x11.h"

namespace capture {
namespace {

using x11::Connection;

constexpr size_t MOST_SCREENS = 64, MOST_NAME_BYTES = 256;

// Parts of the desktop, and helper windows of programs.
constexpr std::string_view UNLISTED_TYPES[]{"_NET_WM_WINDOW_TYPE_DESKTOP", "_NET_WM_WINDOW_TYPE_DOCK",
                                            "_NET_WM_WINDOW_TYPE_TOOLBAR", "_NET_WM_WINDOW_TYPE_MENU",
                                            "_NET_WM_WINDOW_TYPE_UTILITY", "_NET_WM_WINDOW_TYPE_SPLASH"};

// With `false`, the server creates an atom for a name it doesn't know yet, so 0 means that the
// request failed.
xcb_atom_t atom(const Connection& x, std::string_view name) {
  const auto reply = x.ask(xcb_intern_atom, xcb_intern_atom_reply, false, name.size(), name.data());
  return reply ? reply->atom : 0;
}

template <class T> std::vector<T> property(const Connection& x, xcb_window_t window, std::string_view name) {
  // The server counts in units of four bytes, so at most 16384 bytes arrive, or 4096 window ids.
  // Anything beyond is left out.
  constexpr uint32_t MOST_WORDS = 4096;
  const auto reply =
      x.ask(xcb_get_property, xcb_get_property_reply, false, window, atom(x, name), XCB_ATOM_ANY, 0, MOST_WORDS);
  // The program that sets a property chooses its format. One of another width is ignored, since
  // its elements would be misread: ids need 32, text needs 8. A missing property has format 0 and
  // ends here too.
  if (!reply || reply->format != 8 * sizeof(T)) return {};
  const T* values = static_cast<const T*>(xcb_get_property_value(reply.get()));
  return {values, values + reply->value_len};
}

std::string shortened(std::string_view bytes) {
  // The cut may split a character, so the next line drops the broken rest. After 255 ASCII
  // letters, a two-byte character loses its second byte, and the name ends up with 255 bytes.
  std::string name = text::make_utf8(bytes).substr(0, MOST_NAME_BYTES);
  name.resize(text::first_bad_utf8(name));
  return name;
}

// The EDID, a monitor's description of itself, has four descriptors. One of them may be the model's name.
std::string model_of(const Connection& x, uint32_t output) {
  // The descriptors start at 54, 72, 90 and 108 and end at 126, so a shorter reply is refused
  // before anything is read from it.
  constexpr size_t FIRST = 54, LENGTH = 18, END = FIRST + 4 * LENGTH;
  // The length is given because the tag begins with a null byte, where the view would otherwise
  // end.
  constexpr std::string_view NAME_TAG{"\0\0\0\xFC\0", 5};
  const auto reply = x.ask(xcb_randr_get_output_property, xcb_randr_get_output_property_reply, output, atom(x, "EDID"),
                           XCB_ATOM_ANY, 0, 32, false, false);
  if (!reply || reply->format != 8 || reply->num_items < END) return {};
  const char* edid = reinterpret_cast<const char*>(xcb_randr_get_output_property_data(reply.get()));
  for (size_t at = FIRST; at < END; at += LENGTH)
    if (std::string_view descriptor(edid + at, LENGTH); descriptor.starts_with(NAME_TAG)) {
      descriptor.remove_prefix(NAME_TAG.size());
      // 13 bytes are left for the name. A shorter one ends with a line feed; without one, find()
      // returns npos and all 13 are taken.
      return std::string(text::trim(descriptor.substr(0, descriptor.find('\n'))));
    }
  return {};
}

std::string name_of(const Connection& x, const x11::Monitor& monitor) {
  if (std::string model = model_of(x, monitor.output); !model.empty()) return model;
  // Used if the monitor tells no model. The id of a monitor is the atom of its name.
  const auto socket = x.ask(xcb_get_atom_name, xcb_get_atom_name_reply, monitor.id);  // "HDMI-1"
  return socket ? std::string(xcb_get_atom_name_name(socket.get()), socket->name_len) : "";
}

std::string title_of(const Connection& x, xcb_window_t window) {
  auto title = property<char>(x, window, "_NET_WM_NAME");
  // Older programs set only this one, and not always in UTF-8, so the result has to go through
  // shortened().
  if (title.empty()) title = property<char>(x, window, "WM_NAME");
  return {title.begin(), title.end()};
}

// The windows that the window manager lists, topmost first. Without a window manager, those on the root.
std::optional<std::vector<xcb_window_t>> windows_of(const Connection& x) {
  auto windows = property<xcb_window_t>(x, x.root(), "_NET_CLIENT_LIST_STACKING");
  // This list is in the order of mapping, so its reversal puts the newest window first, not the
  // topmost.
  if (windows.empty()) windows = property<xcb_window_t>(x, x.root(), "_NET_CLIENT_LIST");
  if (windows.empty()) {
    const auto tree = x.ask(xcb_query_tree, xcb_query_tree_reply, x.root());
    if (!tree) return {};
    windows.assign(xcb_query_tree_children(tree.get()), xcb_query_tree_children(tree.get()) + tree->children_len);
  }
  std::ranges::reverse(windows);
  return windows;
}

// An unmapped window, minimised or on another desktop, has no picture.
bool can_be_shared(const Connection& x, xcb_window_t window, std::span<const xcb_atom_t> unlisted_types) {
  // The window may have closed since it was listed. Then these replies are null and it is skipped.
  // A window that states no type passes.
  const auto attributes = x.ask(xcb_get_window_attributes, xcb_get_window_attributes_reply, window);
  const auto geometry = x.ask(xcb_get_geometry, xcb_get_geometry_reply, window);
  const auto types = property<xcb_atom_t>(x, window, "_NET_WM_WINDOW_TYPE");
  return attributes && attributes->map_state == XCB_MAP_STATE_VIEWABLE && !attributes->override_redirect && geometry &&
         x11::is_within_capture_limit({geometry->width, geometry->height}) &&
         std::ranges::find_first_of(types, unlisted_types) == types.end();
}

}

Result<std::vector<Screen>> list_screens() {
  const auto x = Connection::open();
  const auto monitors = x ? x->monitors() : std::nullopt;
  if (!monitors) return std::unexpected(base::Error{"Displays could not be enumerated"});
  const auto windows = windows_of(*x);
  if (!windows) return std::unexpected(base::Error{"Windows could not be enumerated"});

  std::vector<Screen> screens;
  for (const x11::Monitor& monitor : *monitors)
    if (screens.size() < MOST_SCREENS && x11::is_within_capture_limit(monitor.area.size))
      screens.push_back({.id = monitor.id, .name = shortened(name_of(*x, monitor))});

  std::vector<xcb_atom_t> unlisted_types;
  // Looked up once here, as each lookup is a round trip to the server.
  for (const std::string_view type : UNLISTED_TYPES) unlisted_types.push_back(atom(*x, type));
  for (const xcb_window_t window : *windows) {
    // Monitors take their places first: with 2 of them, at most 62 windows follow.
    if (screens.size() == MOST_SCREENS) break;
    // The title is checked first, which spares nameless windows the further requests of
    // can_be_shared().
    if (std::string title = shortened(title_of(*x, window));
        !text::trim(title).empty() && can_be_shared(*x, window, unlisted_types))
      screens.push_back({.is_window = true, .id = window, .name = std::move(title)});
  }
  return screens;
}

}
