/*
 * Shows the basic controls. Each one first takes its room, then reacts to the response, then
 * paints itself and at last describes itself for screen readers, so the picture already has the
 * new value. The short forms of Ui build such a widget and show it at once. A slider's value
 * belongs to the caller and is written directly; mark_changed() tells the caller about it.
 */
#include "toolkit/widgets.h"

#include <algorithm>
#include <cmath>

#include "toolkit/label.h"
#include "toolkit/region.h"

namespace toolkit {

namespace {

const WidgetLook& look_of(const Region& region, const Response& response) {
  const Visuals& visuals = region.style->visuals;
  // Pressed or focused goes before hovered, so a focused widget looks the same with and without
  // the pointer on it.
  if (response.down() || response.has_focus()) return visuals.active;
  return response.hovered() ? visuals.hovered : visuals.inactive;
}

}

Response Button::show(Ui& ui) const {
  Region& region = ui.region();
  const Style& style = *region.style;
  // With endless width the text isn't wrapped, so the button grows with it.
  const GalleyRef label = text.layout(ui, std::numeric_limits<float>::infinity());
  const Vec2 size = label->rect.size() + style.button_padding * 2;
  const Response response = ui.allocate(
      {std::max(size.x, min_size.x), std::max({size.y, min_size.y, style.interact_size.y})}, Sense::clicks());

  const WidgetLook& look = look_of(region, response);
  region.painter.rect(response.rect.grown(look.expansion), look.corners, look.fill, look.outline);
  // The label's own rect needn't begin at zero, so its centre is subtracted instead of half its
  // size.
  const Vec2 at = response.rect.center() - label->rect.center();
  region.painter.galley({region.snap(at.x), region.snap(at.y)}, label, look.foreground.colour,
                        style.visuals.override_text);
  response.describe(WidgetNode::Button, label->job->text);
  return response;
}

Response Slider::show(Ui& ui) const {
  Region& region = ui.region();
  const Style& style = *region.style;
  Response response = ui.allocate({style.slider_width, style.interact_size.y}, Sense::click_and_drag());
  const float knob = response.rect.height() / 2.5f;
  // The knob's middle stays one radius away from both ends, so the knob never sticks out. A slider
  // 100 wide and 20 high has a radius of 8 and a way from 8 to 92.
  const float left = response.rect.min.x + knob, right = response.rect.max.x - knob;
  if ((response.down() || response.dragged() || response.clicked()) && response.pointer_pos()) {
    // On that slider, a pointer at 50 gives (50 - 8) / 84 = 0.5, which is 5 in a range from 0 to
    // 10. Pointers beyond the ends give the ends, so a drag may leave the slider.
    const float share = std::clamp((response.pointer_pos()->x - left) / (right - left), 0.f, 1.f);
    const float chosen = std::lerp(from, to, share);
    // Compared before the value is overwritten, so holding the pointer still doesn't count as a
    // change.
    if (chosen != value) response.mark_changed();
    value = chosen;
  }
  constexpr float KEY_STEPS = 20;  // from end to end
  if (response.has_focus()) {
    // Here `right` counts key presses and hides the edge of that name. Both arrows are consumed,
    // and equal numbers of them cancel out.
    const int right = ui.input().count_and_consume(Key::ArrowRight);
    if (const int steps = right - ui.input().count_and_consume(Key::ArrowLeft)) {
      // One press moves by a twentieth of the range: by 5 from 0 to 100. The result stops at the
      // ends.
      value = std::clamp(value + float(steps) * (to - from) / KEY_STEPS, from, to);
      response.mark_changed();
    }
  }

  const WidgetLook& look = look_of(region, response);
  const float y = response.rect.center().y;
  // A value outside the range is drawn at the nearer end but not changed.
  const float x = std::lerp(left, right, std::clamp((value - from) / (to - from), 0.f, 1.f));
  const Rect track{{response.rect.min.x, y - 2}, {response.rect.max.x, y + 2}};
  region.painter.rect(track, CornerRadii::same(2), style.visuals.inactive.fill);
  region.painter.rect({track.min, {x, track.max.y}}, CornerRadii::same(2), style.visuals.selection_fill);
  region.painter.circle({x, y}, knob, look.foreground.colour);
  // The spoken value is rounded to a whole number, while the range below has the exact one.
  response.hand().describe(WidgetNode::Slider, "", std::to_string(std::lround(value)));
  // Must follow describe(), since details are only added to a node that exists. The step is the
  // one of the arrow keys.
  add_range(ui.ctx(), response.id, {value, from, to, (to - from) / KEY_STEPS});
  return response;
}

// --- short forms ---

Response Ui::label(Text text) {
  return Label{std::move(text)}.show(*this);
}

Response Ui::button(Text text) {
  return Button{.text = std::move(text)}.show(*this);
}

Response Ui::link(Text text) {
  const Label::Output placed =
      place_label(*this, {.text = std::move(text), .sense = Sense::clicks()},
                  {.colour = region_->style->visuals.hyperlink, .underline_when_hovered = true});
  // Described with the text of the finished galley, since `text` has been moved away.
  placed.response.hand().describe(WidgetNode::Link, placed.galley->job->text);
  return placed.response;
}

// The middle button follows the link too. The response may come from any widget, not just from
// Ui::link().
void follow_link(Ui& ui, const Response& link, std::string url) {
  if (link.clicked() || link.clicked(PointerButton::Middle)) ui.ctx().open_url(std::move(url));
}

Response Ui::hyperlink(Text text, std::string url) {
  const Response response = link(std::move(text));
  follow_link(*this, response, std::move(url));
  return response;
}

Response Ui::spinner(std::optional<float> side) {
  // Without a given side, it is as high as a control and fits into a row without making it higher.
  const float size = side.value_or(region_->style->interact_size.y);
  const Response response = allocate({size, size});
  paint_spinner(*this, response.rect);
  return response;
}

}
