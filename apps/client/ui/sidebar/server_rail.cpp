#include "ui/sidebar/server_rail.h"

#include <algorithm>
#include <optional>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/containers.h"
#include "toolkit/rows.h"
#include "ui/sidebar/rail_drag.h"
#include "ui/sidebar/rail_items.h"
#include "ui/sidebar/user_panel.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::sidebar {
namespace {

// Points to mentions that are out of sight. Returns how far to scroll, to bring them to the middle.
float draw_new_pill(Ui& ui, const Rect& viewport, bool above, float mention_top) {
  const float top = above ? viewport.min.y + 8 : viewport.max.y - 48;
  const Rect pill = Rect::from_size({viewport.min.x + 8, top}, {56, 24});
  const Response response =
      ui.interact(pill, Id::of("rail_new_pill", above), {.click = true});  // the keyboard goes from server to server
  ui.painter().rect(pill.moved({0, 4}).grown(2), CornerRadii::same(14), palette::black(26));
  ui.painter().rect(pill, CornerRadii::same(12), palette::MENTION_RED, {1, palette::current().border});
  ui.painter().text(pill.center(), CENTER, i18n::translate("NEW"), fonts::bold(12), palette::WHITE);
  response.hand().describe(WidgetNode::Button, i18n::translate("NEW"));
  return response.clicked() ? mention_top + 20 - viewport.center().y : 0;
}

float draw_new_pills(Ui& ui, const Rect& viewport, const std::vector<Rect>& mentions) {
  std::optional<float> above, below;
  for (const Rect& mention : mentions) {
    const float top = mention.min.y;
    if (top > viewport.max.y - 24) below = std::min(below.value_or(top), top);
    if (mention.max.y < viewport.min.y + 8) above = std::max(above.value_or(top), top);
  }
  float scroll = 0;
  if (above) scroll += draw_new_pill(ui, viewport, true, *above);
  if (below) scroll += draw_new_pill(ui, viewport, false, *below);
  return scroll;
}

void scroll_rail(Ui& ui, const ScrollOutput& shown, float by) {
  if (by == 0) return;
  const float end = std::max(shown.content_size.y - shown.viewport.height(), 0.f);
  ui.data().set(shown.id, ScrollState{{0, std::clamp(shown.offset.y + by, 0.f, end)}});
  ui.ctx().request_redraw();
}

}

void draw_rail(App& app, Ui& ui) {
  paint_theme_gradient(ui.ctx(), ui.painter(), ui.max_rect(), 0, Pane::Overlay);
  const Landmark landmark(ui, i18n::translate("Servers"));
  RailMarks marks;
  ui.spacing() = {};
  const float foot = user_panel_height(app) - 8;
  const ScrollArea area{.id = Id::of("server_rail"),
                        .max_size = {1e9f, std::max(ui.available_height() - foot, 0.f)},
                        .bars = ScrollArea::Hidden};
  const ScrollOutput shown = area.show(ui, [&](Ui& ui) {
    const Rows rows(ui, {.id = Id::of("servers"), .name = i18n::translate("Servers"), .current = current_place(app)});
    ui.spacing() = {};
    draw_rail_items(app, ui, marks);
  });
  const float by_pill = draw_new_pills(ui, shown.viewport, marks.mentions);
  scroll_rail(ui, shown, by_pill + run_drag(app, ui, marks, shown.viewport));
}

}
