#pragma once

#include <optional>

#include "toolkit/context.h"

namespace ui {

// A form into which something is still to be pasted is sent once that is there: whatever sends it, Enter in a field or
// a button, is pressed again then, unless the user has turned to something else.
struct HeldPress {
  bool form_waits = false;
  std::optional<toolkit::Id> control;
};

inline HeldPress& held_press(toolkit::Context& ctx) {
  return ctx.data().get_or_insert<HeldPress>(toolkit::Id::of("held_press"));
}

}
