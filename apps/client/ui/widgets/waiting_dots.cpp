#include "ui/widgets/waiting_dots.h"

#include <cmath>
#include <numbers>

#include "local/prefs/applied.h"

namespace ui {

void paint_waiting_dots(Ui& ui, Vec2 center, Colour colour) {
  constexpr double CYCLE = 1.4, LIT = 0.6, DELAY = 0.14;
  constexpr float GAP = 9;
  for (int dot = 0; dot < 3; ++dot) {
    const double turns = ui.input().time / CYCLE - DELAY * dot;
    const double phase = turns - std::floor(turns);
    const float light = phase < LIT ? float(std::sin(phase / LIT * std::numbers::pi)) : 0;
    ui.painter().circle({center.x + GAP * float(dot - 1), center.y}, 2.5f + 0.8f * light,
                        colour.scaled(0.35f + 0.65f * light));
  }
  if (ui.input().focused && !prefs::applied().reduces_motion()) ui.ctx().request_redraw_after(1. / 30);
}

}
