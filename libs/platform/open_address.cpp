#include "platform/open_address.h"

#include <cstdlib>
#include <memory>

#include <fmt/format.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include "platform/child_process.h"
#include "platform/product.h"

namespace platform {
namespace {

// Tells the desktop that the user is starting a program here, and returns the start's ID. Without an ID, a browser that
// already runs opens the page behind this program's window. Empty: there is no X server.
std::string announce_start() {
  static int number = 0;
  const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> x(xcb_connect(nullptr, nullptr), xcb_disconnect);
  if (xcb_connection_has_error(x.get())) return {};
  const auto held = [](auto* reply) {
    return std::unique_ptr<std::remove_pointer_t<decltype(reply)>, decltype(&std::free)>(reply, std::free);
  };
  const auto atom = [&](std::string_view name) {
    const auto answer = held(
        xcb_intern_atom_reply(x.get(), xcb_intern_atom(x.get(), false, uint16_t(name.size()), name.data()), nullptr));
    return answer ? answer->atom : xcb_atom_t(XCB_ATOM_NONE);
  };
  const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(x.get())).data;
  const xcb_window_t window = xcb_generate_id(x.get());
  const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
  xcb_create_window(x.get(), XCB_COPY_FROM_PARENT, window, screen.root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                    screen.root_visual, XCB_CW_EVENT_MASK, &events);
  // Changes a property only to learn the server's time.
  xcb_change_property(x.get(), XCB_PROP_MODE_APPEND, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 0, nullptr);
  xcb_flush(x.get());
  const auto change = held(xcb_wait_for_event(x.get()));
  if (!change) return {};
  const auto time = reinterpret_cast<const xcb_property_notify_event_t&>(*change).time;

  const std::string id = fmt::format("{}-{}-{}_TIME{}", product::PROGRAM, getpid(), ++number, time);
  const std::string text = fmt::format("new: ID={} NAME=xdg-open SCREEN=0", id);
  xcb_client_message_event_t message{};
  message.response_type = XCB_CLIENT_MESSAGE;
  message.format = 8;
  message.window = window;
  message.type = atom("_NET_STARTUP_INFO_BEGIN");
  for (size_t at = 0; at <= text.size(); at += sizeof message.data) {  // a zero ends it
    std::ranges::fill(message.data.data8, 0);
    text.copy(reinterpret_cast<char*>(message.data.data8), sizeof message.data, at);
    xcb_send_event(x.get(), false, screen.root, XCB_EVENT_MASK_PROPERTY_CHANGE, reinterpret_cast<char*>(&message));
    message.type = atom("_NET_STARTUP_INFO");
  }
  atom("_NET_STARTUP_INFO");  // once this is answered, everything has arrived
  return id;
}

}

void open_address(const std::string& address, std::function<void()> failed) {
  const bool is_option = address.starts_with('-');
  const auto tell = [failed](const base::Error&) { failed(); };
  const std::string start = announce_start();
  std::vector<std::string> program{"env", "DESKTOP_STARTUP_ID=" + start, "XDG_ACTIVATION_TOKEN=" + start, "xdg-open",
                                   address};
  if (start.empty()) program.erase(program.begin(), program.begin() + 3);
  if (address.empty() || is_option || !start_program(std::move(program), {}, tell)) failed();
}

}
