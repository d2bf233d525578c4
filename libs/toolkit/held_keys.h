#pragma once

#include <map>
#include <optional>

#include "toolkit/input.h"

namespace toolkit {

class Sight;

// Hit testing. A held key belongs to where it was pressed. Repeats of Escape would close what lies behind, those of
// Enter would answer something else once that has closed or lost the keyboard, and those of Space or Backspace would
// write there. Enter, Space or Escape pressed twice doesn't answer what the first press has opened or uncovered, before
// that was there to see.
class HeldKeys {
 public:
  // What has the keyboard, and what lies in front.
  struct Place {
    Id focused, front;
    bool must_be_seen = false;  // what has the keyboard: see Response
    bool operator==(const Place&) const = default;
  };

  // Marks the presses that only repeat, and removes those that nobody can have meant, with what they write.
  void follow(InputState&, const Place& now, const Sight&);

  void hold_enter(double now) { enter_held_at_ = now; }  // see toolkit/keyboard.h

  // The key that is held writes there, though it was pressed on a button.
  void go_on_in(Id field) {
    if (pressed_at_) pressed_at_->focused = field;
  }

 private:
  bool is_enter_held(double now) const;
  bool still_counts(event::KeyPress&, InputState&, const Place& now, const Sight&);

  std::map<Key, Key> pressed_as_;    // by where the key is on the keyboard
  std::optional<Place> pressed_at_;  // the key that went down last; none: no repeat counts until it comes up
  std::optional<Key> last_;          // that was pressed; none: something was written or clicked since
  double enter_held_at_ = -1;        // or when something was last written since
};

}
