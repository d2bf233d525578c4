#include "ui/widgets/waiting_dots.h"

#include <cmath>
#include <numbers>

#include "local/prefs/applied.h"
#include "toolkit/movement.h"

namespace ui {
namespace {

drawcore::Shape dots_at(double time, Vec2 center, Colour colour) {
  constexpr double CYCLE = 1.4, LIT = 0.6, DELAY = 0.14;
  constexpr float GAP = 9;
  drawcore::shape::List dots;
  for (int dot = 0; dot < 3; ++dot) {
    const double turns = time / CYCLE - DELAY * dot;
    const double phase = turns - std::floor(turns);
    const float light = phase < LIT ? float(std::sin(phase / LIT * std::numbers::pi)) : 0;
    dots.push_back({drawcore::shape::CircleSpec{.center = {center.x + GAP * float(dot - 1), center.y},
                                                .radius = 2.5f + 0.8f * light,
                                                .fill = colour.scaled(0.35f + 0.65f * light)}});
  }
  return {std::move(dots)};
}

}

void paint_waiting_dots(Ui& ui, Vec2 center, Colour colour) {
  constexpr double STEP = 1 / 30.;
  if (prefs::applied().reduces_motion()) return (void)ui.painter().add(dots_at(0, center, colour));
  paint_moving(ui.ctx(), ui.painter(), Pace::Waiting,
               [=](double time) { return Pose{dots_at(time, center, colour), STEP}; });
}

}
