#include "toolkit/region.h"

#include <algorithm>
#include <cmath>

namespace toolkit {

namespace {

constexpr float HALF_POINT = 0.5f;  // a text that is wider by this still fits, since text widths are rounded

// Where a span of `size` begins between `from` and `to`. If `to` is infinite, it begins at `from`.
float align_span(Align align, float size, float from, float to) {
  if (align == Align::Min || !std::isfinite(to)) return from;
  return align == Align::Max ? to - size : from + (to - from - size) / 2;
}

}

Region::Region(ContextState& state, Id id, LayerId layer, const Rect& clip, const Rect& max, Layout layout)
    : state(state),
      id(id),
      layout(layout),
      max(max),
      cursor(start()),
      style(state.style),
      painter(state, layer, clip),
      sizing(state.layers.at(layer).sizing) {}

Region::Region(Region& parent, Id id, const Rect& max, Layout layout)
    : state(parent.state),
      id(id),
      layout(layout),
      max(max),
      cursor(start()),
      style(parent.style),
      painter(parent.painter),
      enabled(parent.enabled),
      sizing(parent.sizing) {}

// Without a right edge, a row from the right begins at the left.
Vec2 Region::start() const {
  const bool from_right = layout.direction == Direction::RightToLeft && std::isfinite(max.max.x);
  return from_right ? Vec2{max.max.x, max.min.y} : max.min;
}

Rect Region::used_rect() const {
  const Rect all = used.united(given);
  return all.min.x <= all.max.x ? all : Rect{start(), start()};
}

float Region::snap(float points) const {
  const float scale = state.context->pixels_per_point();
  return std::round(points * scale) / scale;
}

Rect Region::room() const {
  switch (layout.direction) {
  case Direction::LeftToRight:
    return {cursor, {std::max(cursor.x, max.max.x), std::max(cursor.y, max.max.y)}};
  case Direction::RightToLeft:
    return {{std::min(cursor.x, max.min.x), cursor.y}, {cursor.x, std::max(cursor.y, max.max.y)}};
  case Direction::TopDown:
    break;
  }
  return {{max.min.x, cursor.y}, {max.max.x, std::max(cursor.y, max.max.y)}};
}

// Notes the reading order, since a row that is laid out from the right is still read from the left.
void Region::begin_item() {
  if (layout.direction != Direction::RightToLeft) return;
  end_item();
  latest_item = state.place();
  if (!first_item) first_item = latest_item;
}

void Region::end_item() {
  if (first_item && *first_item != latest_item)
    state.now.read_before.push_back({*first_item, latest_item, state.place()});
}

void Region::start_line() {
  end_item();
  first_item.reset();
  cursor = {start().x, cursor.y + line + style->item_spacing.y};
  line = 0;
  line_empty = true;
}

// In a wrapping row, a region may use a whole line. Whether it fits into the current one is known only after drawing
// it, so its last width decides.
Rect Region::room_for(Id nested) {
  if (!layout.wrap || layout.direction != Direction::LeftToRight) return room();
  const WidgetRecord* last = state.before.find(nested);
  if (last && !line_empty && last->rect.width() > room().width() + HALF_POINT) start_line();
  Rect line = room();
  line.max.x = line.min.x + max.width();
  return line;
}

void Region::take_region(const Rect& rect) {
  if (layout.wrap && !line_empty && rect.max.x > max.max.x + HALF_POINT)
    state.context->request_discard("a region moves to the next line");
  take(rect);
}

float Region::offset_in_line(Id nested) {
  if (!is_row() || layout.cross == Align::Min) return 0;
  const WidgetRecord* last = state.before.find(nested);
  if (!last || last->rect.height() >= line) return 0;
  return snap(align_span(layout.cross, last->rect.height(), 0, line));
}

Rect Region::next_rect(Vec2 size) {
  if (!is_row()) {
    return Rect::from_size({align_span(layout.cross, size.x, max.min.x, max.max.x), cursor.y}, size);
  }
  const bool from_right = layout.direction == Direction::RightToLeft;
  const float rest = from_right ? cursor.x - max.min.x : max.max.x - cursor.x;
  if (layout.wrap && !line_empty && size.x > rest + HALF_POINT) start_line();
  line = std::max(line, size.y);
  const float x = from_right ? cursor.x - size.x : cursor.x;
  return Rect::from_size({x, snap(align_span(layout.cross, size.y, cursor.y, cursor.y + line))}, size);
}

void Region::take(const Rect& rect) {
  use(rect);
  line_empty = false;
  tallest = std::max(tallest, rect.height());
  if (!is_row()) {
    cursor.y = rect.max.y + style->item_spacing.y;
    return;
  }
  const float gap = style->item_spacing.x;
  cursor.x = layout.direction == Direction::LeftToRight ? rect.max.x + gap : rect.min.x - gap;
  line = std::max(line, rect.max.y - cursor.y);
}

void Region::advance(float points) {
  if (is_row())
    cursor.x += layout.direction == Direction::LeftToRight ? points : -points;
  else
    cursor.y += points;
  use({cursor, cursor});
}

void Region::at_least(Vec2 size) {
  Vec2 min = start();
  if (layout.direction == Direction::RightToLeft) min.x -= size.x;
  if (layout.direction == Direction::TopDown) min.x = align_span(layout.cross, size.x, max.min.x, max.max.x);
  use(Rect::from_size(min, size));
}

Response Region::run(Region& child, Body body, const Rect& at_least) {
  state.keep_place(child.id, child.painter.layer());
  Ui ui(child);
  body(ui);
  child.end_item();
  return child.respond(child.used_rect().united(at_least), child.id, Sense::hover());
}

}
