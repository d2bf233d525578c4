#pragma once

#include "toolkit/containers.h"
#include "toolkit/widgets.h"

namespace toolkit {

// What a ColourButton opens: saturation and brightness in a square, above a bar of hues.
struct ColourPicker {
  Colour& colour;
  Id id{};
  Vec2 square{200, 200};
  float bar_height = 16;
  bool show(Ui&) const;  // true: the colour was changed
};

// A framed area below its button, directly above the layer that the button lies on.
Response show_below(Ui&, Id, const Rect& button, Body);

// Whether the user has pressed outside both, or Escape, which is then consumed.
bool is_dismissed(Ui&, const Rect& button, const Rect& popup);

}
