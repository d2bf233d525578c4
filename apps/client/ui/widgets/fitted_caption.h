#pragma once

#include <optional>
#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

// Paints one of the program's own texts where there is no room for a second line (otherwise let it wrap:
// Painter::layout). A translation that is longer than `room` is set a little smaller, with all captions above and below
// it, and cut with "…" only if that isn't enough. `list` names the captions that shrink together if they don't begin at
// the same x.
Rect paint_fitted_caption(Ui&, Vec2 at, Align2, std::string_view, FontSpec, Colour, float room,
                          std::optional<Id> list = {});

float smallest_fitted_size(float wanted);  // how far captions of the size `wanted` may shrink

}
