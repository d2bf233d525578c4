#include "toolkit/held_keys.h"

#include <algorithm>
#include <utility>

#include "toolkit/keyboard.h"
#include "toolkit/sight.h"

namespace toolkit {

namespace {

// Whether the key moves between controls. Repeats of such keys always count.
bool walks(Key key) {
  constexpr Key WALKING[]{Key::ArrowUp, Key::ArrowDown, Key::ArrowLeft, Key::ArrowRight, Key::Tab,
                          Key::Home,    Key::End,       Key::PageUp,    Key::PageDown};
  return std::ranges::find(WALKING, key) != std::end(WALKING);
}

// Whether something was written or clicked. Space doesn't count as writing, since it also presses buttons.
bool begins_anew(const Event& event) {
  const auto* text = std::get_if<event::Text>(&event);
  return (text ? text->text != " " : writes_text(event)) || std::holds_alternative<event::Paste>(event) ||
         std::holds_alternative<event::PointerPress>(event);
}

// The same button may do something new, for example confirm what it has just asked. Then it must be seen before a press
// counts, which it needn't before.
bool is_same_control(const HeldKeys::Place& now, const HeldKeys::Place& then) {
  return now.focused == then.focused && (!now.must_be_seen || then.must_be_seen);
}

// Whether the key would now do something else than at its last press, and than in the picture that the user has seen.
// Enter that has picked a name from a list above a field may send at the next press: the field had the keyboard all the
// time. Escape has moved as soon as something else lies in front than in that picture.
bool has_moved(Key key, const HeldKeys::Place& now, const std::optional<HeldKeys::Place>& pressed_at,
               const Sight& sight, double time) {
  const double last_seen = time - SECONDS_TO_SEE - SECONDS_TO_REACT;
  if (key == Key::Escape)
    return std::ranges::any_of(sight.since(last_seen),
                               [&](const Picture& each) { return each.keys.front != now.front; });
  if (now.focused.value && pressed_at && is_same_control(now, *pressed_at)) return false;
  const HeldKeys::Place& seen = sight.shown(last_seen).keys;
  return (key == Key::Enter || key == Key::Space) && (now.focused.value ? !is_same_control(now, seen) : now != seen);
}

}

void HeldKeys::follow(InputState& input, const Place& now, const Sight& sight) {
  bool counts = true;  // whether the last key counts, and with it the text that follows
  for (Event& event : std::exchange(input.events, {})) {
    if (const auto* focus = std::get_if<event::WindowFocus>(&event); focus && !focus->focused) input.keys_down.clear();
    auto* key = std::get_if<event::KeyPress>(&event);
    if (key) counts = still_counts(*key, input, now, sight);
    if (begins_anew(event)) last_.reset();
    if (writes_text(event) && is_enter_held(input.time)) enter_held_at_ = input.time;
    if (counts || !(key || std::holds_alternative<event::Text>(event))) input.events.push_back(std::move(event));
  }
}

bool HeldKeys::is_enter_held(double now) const {
  return now - enter_held_at_ < SECONDS_TO_SEE + SECONDS_TO_REACT;
}

bool HeldKeys::still_counts(event::KeyPress& key, InputState& input, const Place& now, const Sight& sight) {
  if (key.physical) {
    // If Shift is released first, the release of "?" is reported as one of "/".
    const auto before = pressed_as_.extract(*key.physical);
    if (before && before.mapped() != key.key) input.keys_down.erase(before.mapped());
    if (key.pressed) pressed_as_.emplace(*key.physical, key.key);
  }
  if (!key.pressed) {
    input.keys_down.erase(key.key);
    return true;
  }
  key.repeat = !input.keys_down.insert(key.key).second;
  const bool is_again = std::exchange(last_, key.key) == key.key && !key.repeat;
  const bool is_blind = (key.key == Key::Enter && is_enter_held(input.time)) ||
                        (is_again && has_moved(key.key, now, pressed_at_, sight, input.time));
  if (key.key == Key::Escape) return !key.repeat && !is_blind;
  if (walks(key.key)) return true;
  // A key pressed while nothing has the keyboard may give it to a widget, which then gets the repeats.
  const bool is_new = !key.repeat || (pressed_at_ && !pressed_at_->focused.value && key.key != Key::Enter);
  if (is_new)
    pressed_at_ = now;
  else if (pressed_at_ && (pressed_at_->focused != now.focused || (key.key == Key::Enter && *pressed_at_ != now)))
    pressed_at_.reset();
  if (is_blind) pressed_at_.reset();
  return pressed_at_.has_value();
}

}
