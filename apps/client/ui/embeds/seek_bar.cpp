#include "ui/embeds/seek_bar.h"

#include <algorithm>

#include "style/palette.h"
#include "text/format/durations.h"
#include "text/i18n.h"
#include "toolkit/widget_details.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/shades.h"

namespace ui::embeds {

std::optional<float> draw_seek_bar(Ui& ui, const SeekBar& bar, const player::Status& now) {
  constexpr float HEIGHT = 6, KNOB = 6;
  const Rect track{{bar.left, bar.middle - HEIGHT / 2}, {bar.right, bar.middle + HEIGHT / 2}};
  const Response seek = ui.interact(track.grown(0, bar.reach), bar.id, Sense::click_and_drag());
  seek.hand().describe(WidgetNode::Slider, i18n::translate("Position"), format::media_duration(now.position.count()));

  const auto under_pointer = [&] {
    const Vec2 pointer = seek.pointer_pos().value_or(ui.input().pointer.latest_pos.value_or(track.min));
    return std::clamp((pointer.x - track.min.x) / track.width(), 0.f, 1.f);
  };
  constexpr player::Seconds KEY_STEP{5};
  const bool has_length = now.duration && now.duration->count() > 0;
  if (has_length)
    add_range(ui.ctx(), bar.id,
              {float(now.position.count()), 0, float(now.duration->count()), float(KEY_STEP.count())});
  float played = has_length ? float(std::clamp(now.position / *now.duration, 0., 1.)) : 0;
  if (seek.dragged()) played = under_pointer();

  const auto corners = CornerRadii::same(HEIGHT / 2);
  const Vec2 end{track.min.x + played * track.width(), bar.middle};
  ui.painter().rect(track, corners, bar.track);
  if (played > 0) ui.painter().rect({track.min, {end.x, track.max.y}}, corners, palette::current().accent);
  if (is_lit(seek) || seek.dragged()) ui.painter().circle(end, KNOB, palette::WHITE);

  if (const int steps = seek.has_focus() && has_length ? take_sideways_steps(ui.input()) : 0)
    return float(std::clamp((now.position + KEY_STEP * steps) / *now.duration, 0., 1.));
  const bool is_pointed_at = seek.drag_stopped() || (seek.clicked() && seek.pointer_pos());  // Enter clicks too
  return is_pointed_at ? std::optional(under_pointer()) : std::nullopt;
}

}
