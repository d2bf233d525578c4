#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>

namespace shellglue {

// Keys that were pressed in another program's window. When that window closes, as a file dialog does on Enter, the
// key's repeats come to ours, which would take them for presses.
class ForeignKeys {
 public:
  // The keyboard has left our window. Keys pressed from now on may be for another one.
  void leave() { own_.clear(); }

  // The keyboard has come to our window, and these keys are down.
  void look(const std::set<uint32_t>& held) {
    std::erase_if(own_, [&](uint32_t code) { return !held.contains(code); });
    std::erase_if(foreign_, [&](const auto& key) { return !held.contains(key.first); });
    for (const uint32_t code : held)
      if (!own_.contains(code)) foreign_.try_emplace(code);
  }

  // Call it for each press and release; `time` is in milliseconds. True: the event isn't for our window.
  bool claims(uint32_t code, bool is_pressed, uint32_t time) {
    const auto foreign = foreign_.find(code);
    if (foreign == foreign_.end()) {
      is_pressed ? void(own_.insert(code)) : void(own_.erase(code));
      return false;
    }
    std::optional<uint32_t>& released_at = foreign->second;
    if (!is_pressed) {
      released_at = time;
      return true;
    }
    // Some servers report each repeat as a release and a press at the same time.
    if (!released_at || time - *released_at <= 1) {
      released_at.reset();
      return true;
    }
    foreign_.erase(foreign);
    own_.insert(code);
    return false;
  }

 private:
  std::set<uint32_t> own_;
  std::map<uint32_t, std::optional<uint32_t>> foreign_;  // with the time of their release
};

}
