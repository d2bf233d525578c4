#include "ui/embeds/seek_bar.h"

#include <algorithm>

#include "style/palette.h"

namespace ui::embeds {

std::optional<float> draw_seek_bar(Ui& ui, const SeekBar& bar, const player::Status& now) {
  constexpr float HEIGHT = 6, KNOB = 6;
  const Rect track{{bar.left, bar.middle - HEIGHT / 2}, {bar.right, bar.middle + HEIGHT / 2}};
  const Response seek = ui.interact(track.grown(0, bar.reach), bar.id, Sense::click_and_drag());
  seek.hand();

  const auto under_pointer = [&] {
    const Vec2 pointer = seek.pointer_pos().value_or(ui.input().pointer.latest_pos.value_or(track.min));
    return std::clamp((pointer.x - track.min.x) / track.width(), 0.f, 1.f);
  };
  const bool has_length = now.duration && now.duration->count() > 0;
  float played = has_length ? float(std::clamp(now.position / *now.duration, 0., 1.)) : 0;
  if (seek.dragged()) played = under_pointer();

  const auto corners = CornerRadii::same(HEIGHT / 2);
  const Vec2 end{track.min.x + played * track.width(), bar.middle};
  ui.painter().rect(track, corners, bar.track);
  if (played > 0) ui.painter().rect({track.min, {end.x, track.max.y}}, corners, palette::current().accent);
  if (seek.hovered() || seek.dragged()) ui.painter().circle(end, KNOB, palette::WHITE);
  return seek.clicked() || seek.drag_stopped() ? std::optional(under_pointer()) : std::nullopt;
}

}
