#pragma once

#include <optional>

#include "toolkit/context.h"

namespace ui {

// Some programs take their time to hand over what is pasted. A form that waits for it is sent once it has arrived: the
// press that would have sent the form, Enter in a field or a button, is repeated then, unless the user has turned to
// something else.
struct HeldPress {
  bool form_waits = false;
  std::optional<toolkit::Id> control;
};

inline HeldPress& held_press(toolkit::Context& ctx) {
  return ctx.data().get_or_insert<HeldPress>(toolkit::Id::of("held_press"));
}

}
