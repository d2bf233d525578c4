/*
 * Paints the orb and the progress bar of quests and picks their title colour, keeping no state.
 */
#include "ui/widgets/quest_pieces.h"

#include <algorithm>

#include "style/palette.h"
#include "ui/widgets/painted_shapes.h"

namespace ui {

void paint_orb(Painter& painter, Vec2 center, float radius) {
  painter.circle(center, radius, {143, 150, 255, 255});
  // Its centre is about 0.21 radii off and its own radius is 0.72, so the lighter disc stays
  // inside the darker one.
  painter.circle(center - Vec2{0.15f, 0.15f} * radius, 0.72f * radius, {183, 188, 255, 255});
  paint_sparkle(painter, center, 0.42f * radius, palette::WHITE);
}

void paint_quest_progress(Painter& painter, const Rect& track, float fraction) {
  const CornerRadii round = CornerRadii::same(track.height() / 2);
  painter.rect(track, round, palette::faint(51));
  if (fraction <= 0) return;
  // A fraction of 1.2 fills the track and stops there.
  const Vec2 size{track.width() * std::min(fraction, 1.f), track.height()};
  painter.rect(Rect::from_size(track.min, size), round, palette::current().accent);
}

Colour quest_title_colour() {
  return palette::current().light ? Colour{78, 86, 200, 255} : Colour{148, 156, 247, 255};
}

}
