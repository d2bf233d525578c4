#pragma once

#include "style/palette.h"

namespace toolkit {
class Context;
struct Visuals;
}

namespace palette {

toolkit::Visuals visuals(const Palette&);  // the look of the toolkit's own widgets in these colours

// Makes it the current palette and the look of the toolkit's widgets.
void apply(Palette, toolkit::Context&);

}
