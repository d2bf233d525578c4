#pragma once

#include <optional>
#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

// The program's own words where there is no second line for them (else let them wrap: Painter::layout). A translation
// that is longer than `room` is set a little smaller, with all captions above and below it, and cut with "…" only if
// that isn't enough. Else as Painter::text.
// `list` names those that shrink together where they don't begin at the same place across.
Rect paint_fitted_caption(Ui&, Vec2 at, Align2, std::string_view, FontSpec, Colour, float room,
                          std::optional<Id> list = {});

float smallest_fitted_size(float wanted);  // how far captions of that size shrink

}
