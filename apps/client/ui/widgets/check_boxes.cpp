/*
 * Switches, check boxes and radio marks. toggle_switch and check_box take the click, flip the
 * caller's bool and mark the response as changed. paint_check_box and paint_radio only draw a
 * state, for controls that handle their own clicks.
 */
#include "ui/widgets/check_boxes.h"

#include <algorithm>
#include <cmath>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/painted_shapes.h"

namespace ui {

Response toggle_switch(Ui& ui, bool& on) {
  constexpr float KNOB = 9, END = 12;
  Response response = ui.allocate({40, 24}, Sense::clicks());
  // Flips before anything is painted, so the new state shows in the same frame.
  if (response.clicked()) {
    on = !on;
    response.mark_changed();
  }
  // Runs between 0 and 1 as the knob slides, its centre going from 12 to 28 across the 40 points.
  // The track's colour follows the bool and changes at once.
  const float share = ui.ctx().animate_bool(response.id, on);
  const Colour track = on ? palette::GREEN : palette::current().interactive_muted;
  const Rect& rect = response.rect;
  const Vec2 knob{std::lerp(rect.min.x + END, rect.max.x - END, share), rect.center().y};
  ui.painter().rect(rect, CornerRadii::same(12), track);
  ui.painter().circle(knob, KNOB, palette::WHITE);
  paint_switch_mark(ui.painter(), knob, on, track);
  return response.hand().describe(WidgetNode::Checkbox, "", on ? "on" : "off");
}

Response check_box(Ui& ui, bool& on, const Caption& caption) {
  constexpr float BOX = 20, GAP = 10, NARROWEST_WORDS = 160;
  const std::string_view label = caption.shown();
  // The words get at least 160 even where less is available, so a narrow place does not break them
  // into slivers.
  const float room = std::max(NARROWEST_WORDS, ui.available_width() - BOX - GAP);
  // Laid out before the space is claimed, because wrapped words decide the height. The placeholder
  // colour is replaced when the galley is painted.
  const GalleyRef words = ui.painter().layout(label, fonts::plain(16), drawcore::PLACEHOLDER_COLOUR, room);
  const Vec2 text = label.empty() ? Vec2{} : words->rect.size();
  const Vec2 size{BOX + (label.empty() ? 0 : GAP + text.x), std::max(BOX, text.y)};
  Response response = ui.allocate(size, Sense::clicks());
  if (response.clicked()) {
    on = !on;
    response.mark_changed();
  }
  const float middle = response.rect.center().y;
  // Rounded to a whole position, as centring on words of odd height would put the box's edge on a
  // half.
  const Rect box = Rect::from_size({response.rect.min.x, std::round(middle - BOX / 2)}, {BOX, BOX});
  paint_check_box(ui.painter(), box, on);
  if (!label.empty())
    ui.painter().galley({box.max.x + GAP, middle - text.y / 2}, words, palette::current().header_primary);
  return response.hand().describe(WidgetNode::Checkbox, label, on ? "on" : "off");
}

void paint_check_box(Painter& painter, Rect box, bool on, bool enabled) {
  const float strength = enabled ? 1 : 0.5f;
  const CornerRadii corners = CornerRadii::same(4);
  if (on) {
    painter.rect(box, corners, palette::current().accent.scaled(strength));
    paint_check_mark(painter, box.center(), box.width(), palette::WHITE.scaled(strength));
  } else {
    // Drawn one smaller on each side with a smaller radius, which leaves room for the outline that
    // the filled box does not have.
    painter.rect(box.grown(-1), CornerRadii::same(3), palette::black(20).scaled(strength),
                 {1, palette::faint(163).scaled(strength)});
  }
}

void paint_radio(Painter& painter, Vec2 center, bool on) {
  if (on) {
    painter.circle(center, 10, palette::current().accent);
    painter.circle(center, 4, palette::WHITE);
  } else {
    painter.circle(center, 9.5f, palette::black(20), {1, palette::faint(163)});
  }
}

}
