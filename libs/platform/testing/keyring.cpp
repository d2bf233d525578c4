#include "platform/testing/keyring.h"

#include <cstdlib>
#include <string>

#include "base/files.h"

namespace secret_store::testing {

Desktop::Desktop() : bus_("dbus-daemon --session --nofork --print-address") {
  setenv("DBUS_SESSION_BUS_ADDRESS", bus_.read_line().c_str(), 1);
}

Desktop::~Desktop() {
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
}

void Desktop::start_keyring(bool is_open) {
  const files::Path password = files::Path(std::getenv("HOME")) / "password";
  files::replace(password, "look");
  keyring_.emplace("gnome-keyring-daemon --foreground --components=secrets " +
                   (is_open ? "--unlock <" + password.string() : std::string("</dev/null")));
  capture::testing::Daemon("gdbus wait --session --timeout 60 org.freedesktop.secrets").read_line();
}

}
