#pragma once

#include <cstdlib>
#include <map>
#include <optional>
#include <string>

namespace testing {

// While it exists, the client can't reach other programs, sound servers or the user's screen.
class Cage {
 public:
  Cage() {
    for (const char* name : {"PATH", "PULSE_SERVER", "DISPLAY", "WAYLAND_DISPLAY", "PIPEWIRE_REMOTE"}) {
      if (const char* value = std::getenv(name))
        before_[name] = value;
      else
        before_[name] = {};
      setenv(name, "/nowhere", 1);
    }
    setenv("WAYLAND_DISPLAY", "", 1);  // otherwise the share picker would let the desktop choose
  }
  ~Cage() {
    for (const auto& [name, value] : before_) value ? setenv(name.c_str(), value->c_str(), 1) : unsetenv(name.c_str());
  }

 private:
  std::map<std::string, std::optional<std::string>> before_;
};

}
