#pragma once

#include "ui/widgets/names.h"

namespace ui {

// A control is lit under the pointer and while it has the keyboard focus.
inline bool is_lit(const Response& control) {
  return control.hovered() || control.has_focus();
}

// A colour of a control, at rest and lit. {.lit = colour} is a fill that shows only when lit.
struct Shades {
  Colour rest{}, lit{};

  Colour when(bool is_lit) const { return is_lit ? lit : rest; }
};

}
