#include <cstdlib>
#include <optional>

#include <doctest/doctest.h>

#include "platform/capture/testing/daemon.h"
#include "platform/portal.h"

TEST_CASE("the program outlives the session bus") {
  std::optional<capture::testing::Daemon> daemon(std::in_place, "dbus-daemon --session --nofork --print-address");
  setenv("DBUS_SESSION_BUS_ADDRESS", daemon->read_line().c_str(), 1);
  const portal::Bus bus;
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  daemon.reset();
  std::this_thread::sleep_for(std::chrono::milliseconds(100));  // for its thread to notice
  CHECK_THROWS_AS(portal::connect(*bus)->callMethod("Ping").onInterface(portal::NAME), sdbus::Error);
}
