#pragma once

#include <cstdlib>
#include <map>
#include <optional>
#include <string>

namespace testing {

// While it stands, no other program, sound server or screen of the user is within the client's reach.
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
    setenv("WAYLAND_DISPLAY", "", 1);  // with any name the share picker leaves the choice to the desktop
  }
  ~Cage() {
    for (const auto& [name, value] : before_) value ? setenv(name.c_str(), value->c_str(), 1) : unsetenv(name.c_str());
  }

 private:
  std::map<std::string, std::optional<std::string>> before_;
};

}
