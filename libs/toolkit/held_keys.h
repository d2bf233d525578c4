#pragma once

#include <map>
#include <optional>

#include "toolkit/input.h"

namespace toolkit {

class Sight;

// Hit testing for keys. A held key only works where it was pressed: once something has closed or lost the keyboard,
// repeats of Escape would close what lies behind, those of Enter would answer something else, and those of Space or
// Backspace would write elsewhere. A second press of Enter, Space or Escape doesn't answer what the first one has
// opened or uncovered, until the user can have seen that.
class HeldKeys {
 public:
  // What has the keyboard, and what lies in front.
  struct Place {
    Id focused, front;
    bool must_be_seen = false;  // about what has the keyboard, see Response
    bool operator==(const Place&) const = default;
  };

  // Marks presses that are repeats. Removes those that the user can't have meant, with the text that they write.
  void follow(InputState&, const Place& now, const Sight&);

  void hold_enter(double now) { enter_held_at_ = now; }  // see toolkit/keyboard.h

  // The held key goes on writing in that field, though it was pressed on a button.
  void go_on_in(Id field) {
    if (pressed_at_) pressed_at_->focused = field;
  }

 private:
  bool is_enter_held(double now) const;
  bool still_counts(event::KeyPress&, InputState&, const Place& now, const Sight&);

  std::map<Key, Key> pressed_as_;    // by the key's place on the keyboard
  std::optional<Place> pressed_at_;  // of the last key; none: its repeats don't count
  std::optional<Key> last_;          // the last key; none: something was written or clicked since
  double enter_held_at_ = -1;        // when that began, or when something was last written since
};

}
