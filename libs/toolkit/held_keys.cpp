#include "toolkit/held_keys.h"

#include <utility>

namespace toolkit {

void HeldKeys::follow(InputState& input, const Place& now) {
  for (Event& event : std::exchange(input.events, {})) {
    if (const auto* focus = std::get_if<event::WindowFocus>(&event); focus && !focus->focused) input.keys_down.clear();
    auto* key = std::get_if<event::KeyPress>(&event);
    if (!key || still_counts(*key, input, now)) input.events.push_back(std::move(event));
  }
}

bool HeldKeys::still_counts(event::KeyPress& key, InputState& input, const Place& now) {
  if (!key.pressed) {
    input.keys_down.erase(key.key);
    return true;
  }
  key.repeat = !input.keys_down.insert(key.key).second;
  if (key.key == Key::Escape) return !key.repeat;
  if (key.key != Key::Enter) return true;
  if (!key.repeat)
    enter_at_ = now;
  else if (enter_at_ != now)
    enter_at_.reset();
  return enter_at_.has_value();
}

}
