#include <atomic>
#include <cstdlib>

#include <doctest/doctest.h>

#include "platform/capture/testing/daemon.h"
#include "platform/portal.h"
#include "platform/sleep_lock.h"

using namespace std::chrono_literals;

TEST_CASE("the desktop keeps the computer awake until the lock is let go") {
  capture::testing::Daemon daemon("dbus-daemon --session --nofork --print-address");
  setenv("DBUS_SESSION_BUS_ADDRESS", daemon.read_line().c_str(), 1);
  const auto bus = sdbus::createSessionBusConnection(bus::Name(portal::NAME));
  const auto object = sdbus::createObject(*bus, sdbus::ObjectPath(portal::PATH));
  std::string holder;
  std::atomic<uint32_t> what = 0;
  bus::Interface portal(*object, "org.freedesktop.portal.Inhibit");
  portal.method("Inhibit", [&](const std::string&, uint32_t flags, const portal::Options&) {
    holder = bus::caller(*object);
    what = flags;
    return sdbus::ObjectPath("/held");
  });
  portal.publish();
  bus->enterEventLoopAsync();
  const auto becomes = [](auto&& is_so) {
    for (int tries = 0; tries < 500 && !is_so(); ++tries) std::this_thread::sleep_for(10ms);
    return is_so();
  };

  auto lock = sleep_lock::hold("Call");
  CHECK(becomes([&] { return what == 4; }));  // suspend
  const auto names = sdbus::createProxy(*bus, bus::Name("org.freedesktop.DBus"), sdbus::ObjectPath("/"));
  const auto is_held = [&] {
    bool is_there = false;
    names->callMethod("NameHasOwner")
        .onInterface("org.freedesktop.DBus")
        .withArguments(holder)
        .storeResultsTo(is_there);
    return is_there;
  };
  CHECK(is_held());
  lock.reset();
  CHECK(becomes([&] { return !is_held(); }));
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  bus->leaveEventLoop();
}
