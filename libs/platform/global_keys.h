#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

// Which keys and mouse buttons are down at this moment, whatever window has the focus. Under Wayland this is known only
// while an X11 window has it. Keys are numbered as in the preference files: 'A' is 65, Space 32.
namespace global_keys {

constexpr uint32_t MIDDLE_BUTTON = 4, BACK_BUTTON = 5, FORWARD_BUTTON = 6;

std::string key_name(uint32_t key);  // "Left Ctrl", "F9", "Mouse 4"

// A connection of its own to the display; for one thread at a time.
class Keyboard {
 public:
  Keyboard();  // without a display no key is ever down
  ~Keyboard();

  bool is_down(uint32_t key);
  // Returns when any key or button is pressed or released, the time is over, or another thread calls interrupt().
  void wait(std::chrono::milliseconds);
  void interrupt();

  std::optional<uint32_t> held_key();  // for choosing a shortcut; never the left or the right mouse button

 private:
  std::unique_ptr<struct Connection> connection_;
  int interrupted_;  // an eventfd; once it is raised, nothing waits any more
};

}
