/*
 * Looks for the screen readers' bus in three places and takes the first that names one: the
 * environment, the accessibility service on the session bus, then a property of the X root window.
 * Each source that fails yields an empty string, which leads on to the next.
 */
#include "platform/screen_reader/address.h"

#include <cstdlib>
#include <memory>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include "platform/screen_reader/bus.h"

namespace screen_reader {
namespace {

std::string told_by_session(sd_bus* session) {
  const char* address = nullptr;
  const Message reply = ask(session, A11Y_BUS, A11Y_PATH, A11Y_BUS, "GetAddress", "");
  // `address` points into the reply, so it becomes a string before the reply is released.
  return reply && sd_bus_message_read(reply.get(), "s", &address) > 0 ? address : "";
}

// The address that the X server has, for programs of another user on the same screen.
std::string told_by_screen() {
  const std::unique_ptr<Display, int (*)(Display*)> server(XOpenDisplay(nullptr), XCloseDisplay);
  if (!server) return {};
  Atom type = 0;
  int bits = 0;
  unsigned long count = 0, rest = 0;
  unsigned char* text = nullptr;
  XGetWindowProperty(server.get(), DefaultRootWindow(server.get()), XInternAtom(server.get(), "AT_SPI_BUS", False), 0,
                     1024, False, XA_STRING, &type, &bits, &count, &rest, &text);
  const std::unique_ptr<unsigned char, int (*)(void*)> owned(text, XFree);
  return text && bits == 8 ? std::string(text, text + count) : std::string();
}

}

std::string readers_address(sd_bus* session) {
  // A variable that is set but empty counts as unset.
  if (const char* given = std::getenv("AT_SPI_BUS_ADDRESS"); given && *given) return given;
  const std::string told = told_by_session(session);
  return told.empty() ? told_by_screen() : told;
}

}
