#include "toolkit/label.h"

#include <algorithm>
#include <limits>

#include "toolkit/region.h"

namespace toolkit {

namespace {

constexpr float ENDLESS = std::numeric_limits<float>::infinity();

void paint(Region& region, const Label::Output& placed, const LabelLook& look) {
  const Visuals& visuals = region.style->visuals;
  const Colour colour = look.colour.value_or(visuals.override_text.value_or(visuals.noninteractive.foreground.colour));
  const LineStyle underline{look.underline_when_hovered && placed.response.hovered() ? 1.f : 0.f, colour};
  region.painter.add({drawcore::shape::TextSpec{
      .pos = placed.pos, .galley = placed.galley, .underline = underline, .fallback = colour}});
}

// Continues the line where the last piece ended, and lets the next piece continue after its own last row.
Label::Output flow(Ui& ui, const Label& label) {
  Region& region = ui.region();
  TextJob job = label.text.job(ui);
  const float left = region.max.min.x;
  job.max_width = region.max.width();
  if (!job.sections.empty()) job.sections.front().leading += region.cursor.x - left;
  job.first_row_min_height = region.line;
  const GalleyRef galley = region.painter.layout(std::move(job));
  const Vec2 pos{left, region.cursor.y};

  // Each row has its own response, since a box around all rows would cover the text of other pieces.
  const Id id = region.next_widget_id();
  std::optional<Response> response;
  for (size_t i = 0; i < galley->rows.size(); ++i) {
    const auto& row = galley->rows[i];
    if (row.glyphs.empty() && galley->rows.size() > 1) continue;
    const Rect rect = row.rect.moved(pos);
    region.use(rect);
    Sense sense = label.sense;
    if (response) sense.focusable = false;  // Tab stops only once at a link
    const Response part = region.respond(rect, i == 0 ? id : id.with(i), sense);
    response = response ? *response | part : part;
  }
  const Rect last = galley->rows.back().rect.moved(pos);
  region.cursor = {last.max.x + region.style->item_spacing.x, last.min.y};
  region.line = last.height();
  region.line_empty = last.width() <= 0 && last.min.x <= left;
  if (!response) response = region.respond(last, id, label.sense);
  return {*response, galley, pos};
}

GalleyRef layout(Ui& ui, const Label& label) {
  const Region& region = ui.region();
  const float room = std::max(0.f, region.layout.wrap ? region.max.width() : region.room().width());
  if (label.fit == Label::Cut) return label.text.layout(ui, room, true);
  // Text in a plain row doesn't wrap, since the next item would have no place.
  const bool wraps = label.fit == Label::Flow && !region.is_row();
  if (region.is_row() || region.layout.cross == Align::Min) return label.text.layout(ui, wraps ? room : ENDLESS);
  TextJob job = label.text.job(ui);
  if (wraps) job.max_width = std::min(job.max_width, room);
  job.align = region.layout.cross;
  return region.painter.layout(std::move(job));
}

}

Label::Output place_label(Ui& ui, const Label& label, const LabelLook& look) {
  Region& region = ui.region();
  Label::Output placed;
  if (region.layout.wrap && label.fit == Label::Flow && region.layout.direction == Direction::LeftToRight) {
    placed = flow(ui, label);
  } else {
    placed.galley = layout(ui, label);
    placed.response = ui.allocate(placed.galley->rect.size(), label.sense);
    placed.pos = placed.response.rect.min - placed.galley->rect.min;
  }
  if (label.paint && ui.is_visible(placed.response.rect)) paint(region, placed, look);
  return placed;
}

Label::Output Label::place(Ui& ui) const {
  Output placed = place_label(ui, *this);
  // Unpainted text isn't described here. A caller that only uses its place describes it.
  if (paint) placed.response.describe(WidgetNode::Label, placed.galley->job->text);
  return placed;
}

}
