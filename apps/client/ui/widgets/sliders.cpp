/*
 * Handles and paints sliders. slider_at reads the keys and the pointer before it paints, so the
 * knob and the bubble show the new value in the same frame. It writes to the caller's value and
 * returns whether that changed and whether it is time to save. slider_row adds a caption and
 * leaves the rest to slider_at.
 */
#include "ui/widgets/sliders.h"

#include <algorithm>
#include <cmath>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/widget_details.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/shades.h"

namespace ui {
namespace {

// `knob` is a position across the screen, not a share of the track.
void paint_track(Painter& painter, const Rect& rect, float knob) {
  const float y = rect.center().y;
  painter.rect({{rect.min.x, y - 2}, {rect.max.x, y + 2}}, CornerRadii::same(2), palette::faint(102));
  painter.rect({{rect.min.x, y - 2}, {knob, y + 2}}, CornerRadii::same(2), palette::current().accent);
  paint_knob(painter, {knob, y});
}

// Not clipped, since the bubble may reach beyond the edge of its menu.
void paint_bubble(const Painter& clipped, Vec2 center, std::string_view text) {
  Painter painter = clipped.with_clip(Rect::everything());
  const Rect bubble = Rect::around(center, caption_size(painter, text, fonts::medium(14)) + Vec2{16, 10});
  painter.rect(bubble, CornerRadii::same(6), {17, 18, 20, 255});
  painter.text(center, CENTER, text, fonts::medium(14), palette::WHITE);
}

}

void paint_knob(Painter& painter, Vec2 center) {
  painter.circle(center + Vec2{0, 1}, 8.5f, palette::black(70));
  if (palette::current().light) painter.circle(center, 9, palette::black(50));  // or it can't be seen on a white menu
  painter.circle(center, 8, palette::WHITE);
}

// The range must not be empty and the rectangle must be wider than both insets, since the code
// divides by the span and by the width.
Slid slider_at(Ui& ui, const Rect& rect, Id id, const Caption& name, float& value, const SliderRange& range) {
  constexpr float INSET = 5;
  const Response strip = ui.interact(rect, id, Sense::click_and_drag());
  const bool is_held = strip.down() || strip.dragged();
  const float left = rect.min.x + INSET, width = rect.width() - 2 * INSET, span = range.to - range.from;
  const float before = value;
  // The steps are taken from the input just while this slider has the focus, so other sliders
  // don't move with it.
  const int steps = strip.has_focus() ? take_sideways_steps(ui.input()) : 0;
  // Rounds before it steps: 42.4 goes to 47 with a step of 5, and 98 stops at 100.
  if (steps != 0) value = std::clamp(std::round(value) + range.key_step * float(steps), range.from, range.to);
  // Comes after the keys, so the pointer wins when both act in one frame. On a range from 50 to
  // 150, a pointer at 60 of a track 200 wide gives 50 + 30 = 80. Beyond the ends the value stays
  // at the end.
  if ((is_held || strip.clicked()) && strip.pointer_pos())
    value = range.from + std::round(std::clamp((strip.pointer_pos()->x - left) / width, 0.f, 1.f) * span);

  // Just what is shown is limited here. A stored 130 on a range up to 100 appears as 100 but isn't
  // overwritten until the user moves the slider.
  const float shown = std::clamp(value, range.from, range.to), knob = left + width * (shown - range.from) / span;
  const std::string number = std::to_string(std::lround(shown));
  strip.hand().describe(WidgetNode::Slider, name.shown(), number + range.unit);
  add_range(ui.ctx(), id, {shown, range.from, range.to, range.key_step});
  paint_track(ui.painter(), rect, knob);
  if (is_lit(strip) || is_held) paint_bubble(ui.painter(), {knob, rect.min.y - 14}, number + range.unit);
  // A key press at the end of the range reports released without changed.
  return {value != before, strip.drag_stopped() || strip.clicked() || steps != 0};
}

Slid slider_row(Ui& ui, Id id, const Caption& caption, float& value, const SliderRange& range) {
  const Rect row = ui.allocate({ui.available_width(), 58}).rect;
  ui.painter().text(row.min + Vec2{8, 17}, LEFT_CENTER, caption.shown(), fonts::medium(14),
                    palette::current().header_primary);
  return slider_at(ui, {row.min + Vec2{8, 30}, {row.max.x - 8, row.min.y + 54}}, id, caption, value, range);
}

}
