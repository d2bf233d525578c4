/*
 * Gives a widget's code its view of one Region: every Ui only points to a region, which holds the
 * cursor, the room, the style, the painter and the ids. Widgets ask for room with allocate(),
 * which moves the region on and returns what the pointer did there. Nested layouts make a child
 * Region on the stack, run the body in it and then tell the parent how much room it took. Rows
 * also read their height from the last pass and write it down for the next, since items are placed
 * before the tallest one is known.
 */
#include "toolkit/ui.h"

#include <algorithm>
#include <cmath>

#include "toolkit/region.h"
#include "toolkit/widgets.h"

namespace toolkit {

Ui::Ui(Region& region) : region_(&region) {}

Context& Ui::ctx() const {
  return *region_->state.context;
}
Id Ui::id() const {
  return region_->id;
}
LayerId Ui::layer() const {
  return region_->painter.layer();
}
bool Ui::enabled() const {
  return region_->enabled;
}
bool Ui::sizing_pass() const {
  return region_->sizing;
}
InputState& Ui::input() const {
  return region_->state.input;
}
Store& Ui::data() const {
  return region_->state.store;
}

Style& Ui::style() {
  // The parent or the context still uses the old style, so this region gets a copy.
  if (region_->style.use_count() > 1) region_->style = std::make_shared<Style>(*region_->style);
  // By now no other region shares this style, so writing to it changes only this one.
  return const_cast<Style&>(*region_->style);
}
Vec2& Ui::spacing() {
  return style().item_spacing;
}

Painter& Ui::painter() {
  return region_->painter;
}
// The clip can only get smaller here, so what is painted with it stays within the region's own
// clip.
Painter Ui::painter_at(Rect clip) const {
  return region_->painter.with_clip(clip.intersect(clip_rect()));
}

// --- room ---

Rect Ui::max_rect() const {
  return region_->max;
}
Rect Ui::min_rect() const {
  return region_->used_rect();
}
Rect Ui::clip_rect() const {
  return region_->painter.clip();
}
// Unlike in painter_at(), the new clip isn't intersected with the old one here.
void Ui::set_clip_rect(Rect clip) {
  region_->painter = region_->painter.with_clip(clip);
}
bool Ui::is_visible(Rect rect) const {
  return rect.intersects(clip_rect());
}

// The layer counts too: where another layer's area lies in front, the result is false, even if the
// rect contains the pointer.
bool Ui::pointer_over(Rect rect) const {
  const auto pos = input().pointer.latest_pos;
  if (!pos) return false;
  return region_->state.layers.touched_at(*pos) == layer() && rect.intersect(clip_rect()).contains(*pos);
}

Vec2 Ui::cursor() const {
  return region_->cursor;
}

// In a wrapping row, a whole line is available, since an item that doesn't fit goes to the next line. In a scroll area,
// the room is endless. Then the size of its viewport counts, so that widgets that fill the width stay finite.
Vec2 Ui::available() const {
  const Rect room = region_->room();
  const Vec2 size{region_->layout.wrap ? region_->max.width() : room.width(), room.height()};
  if (std::isfinite(size.x) && std::isfinite(size.y)) return size;
  const Vec2 viewport = clip_rect().intersect(ctx().screen_rect()).size();
  // What is left depends on how far the cursor has moved: with a viewport 300 wide and a cursor 40
  // to the right of the region's start, 260 remain. Beyond the viewport it is 0, not negative. A
  // finite side keeps its own size.
  const Vec2 rest = viewport - (region_->cursor - region_->max.min);
  return {std::isfinite(size.x) ? size.x : std::max(0.f, rest.x),
          std::isfinite(size.y) ? size.y : std::max(0.f, rest.y)};
}
float Ui::available_width() const {
  return available().x;
}
float Ui::available_height() const {
  return available().y;
}
// As high as the current line, not as the room, which may go on far below it.
Rect Ui::rest_of_line() const {
  const Rect room = region_->room();
  return {room.min, {room.max.x, room.min.y + region_->line}};
}

void Ui::set_width(float width) {
  set_max_width(width);
  set_min_width(width);
}
void Ui::set_min_width(float width) {
  region_->at_least({width, 0});
}
void Ui::set_max_width(float width) {
  Rect& max = region_->max;
  // The side where the items begin stays in place. For a region from 100 to 500 and a width of
  // 150, a row from the right gets 350 to 500, the others 100 to 250.
  if (region_->layout.direction == Direction::RightToLeft)
    max.min.x = max.max.x - width;
  else
    max.max.x = max.min.x + width;
}
void Ui::set_height(float height) {
  set_max_height(height);
  set_min_height(height);
}
void Ui::set_min_height(float height) {
  // A row that doesn't wrap centres its items on the line, so the line must grow as well. It is
  // never made lower here.
  if (region_->is_row() && !region_->layout.wrap) region_->line = std::max(region_->line, height);
  region_->at_least({0, height});
}
void Ui::set_max_height(float height) {
  region_->max.max.y = region_->max.min.y + height;
}

// --- taking space ---

Response Ui::allocate(Vec2 size, Sense sense) {
  return allocate_rect(region_->next_rect(size), sense);
}
// For a rect that the caller has chosen. allocate() goes the same way after it has let the layout
// choose the rect.
Response Ui::allocate_rect(Rect rect, Sense sense) {
  region_->take(rect);
  region_->begin_item();
  return region_->respond(rect, region_->next_widget_id(), sense);
}
// Takes no room and uses the caller's id, so it suits a part of something that already has its
// place.
Response Ui::interact(Rect rect, Id id, Sense sense) {
  return region_->respond(rect, id, sense);
}
void Ui::space(float points) {
  region_->advance(points);
}

// --- nested regions ---

namespace {

// Draws the child, which takes as much room as its contents.
Response nest(Region& parent, Region& child, Body body) {
  parent.begin_item();
  const Response response = parent.run(child, body);
  // The room can only be taken now, since the child's size is known after its body has run.
  parent.take_region(response.rect);
  return response;
}

Layout row_like(const Region& parent) {
  return parent.layout.direction == Direction::RightToLeft ? Layout::row_from_right() : Layout::row();
}

Response nest_row(Region& parent, Layout layout, Body body) {
  // The same id finds the row's record of the last pass below, so it must stay the same from pass
  // to pass.
  const Id id = parent.next_region_id();
  Region child(parent, id, parent.room_for(id), layout);
  // A wrapping row has several lines, so one remembered height would be of no use to it.
  if (layout.wrap) return nest(parent, child, body);

  // In a row, the child's items are centred on the parent's line. But this doesn't make the line higher than the items
  // need.
  const float outer_line = parent.is_row() ? parent.line : 0, tallest_before = parent.tallest;
  child.tallest = parent.style->interact_size.y;
  // The line begins at least as high as a control, or as the parent's line if that is higher.
  const float at_first = std::max(child.tallest, outer_line);
  child.given = Rect::from_size(child.start(), {0, at_first});
  const WidgetRecord* last = parent.state.before.find(id);
  // If a control is 20 high and the last pass found an item of 32, the line is 32 from the first
  // item on, so that small items before the tall one are centred too. Without a record, it begins
  // with 20.
  const float expected = last ? std::max(last->tallest_item, at_first) : at_first;
  child.line = expected;
  const Response response = nest(parent, child, body);
  // Replaces whatever nest() made of the parent's value. The height of the outer line is left out,
  // or a line that was once high would keep itself high.
  if (parent.is_row()) parent.tallest = std::max({tallest_before, child.tallest, child.used.height()});
  // The guess was wrong, so items are off centre. In the example, the first pass expects 20, finds
  // 32 and asks for another, which expects 32 and is content. An item that has become smaller is
  // noticed in the same way.
  if (std::max(child.tallest, at_first) != expected) parent.state.context->request_redraw();
  if (WidgetRecord* row = parent.state.now.find(id)) row->tallest_item = child.tallest;
  return response;
}

constexpr float DISABLED_OPACITY = 0.5f;

// The child continues the parent's layout, and the parent goes on where the child ends.
Response see_through(Region& parent, Id id, bool enabled, Body body) {
  Region child(parent, id, parent.max, parent.layout);
  child.cursor = parent.cursor;
  child.line = parent.line;
  child.line_empty = parent.line_empty;
  if (!enabled) {
    child.enabled = false;
    // Only the outermost disabled region dims. Otherwise a disabled part within another would have
    // an opacity of 0.25 instead of 0.5.
    if (parent.enabled) child.painter.multiply_opacity(DISABLED_OPACITY);
  }
  const Vec2 begin = parent.cursor;
  parent.begin_item();
  // The region's own response comes after its contents, but later widgets are above earlier ones.
  // Keeping its place now leaves it behind them.
  parent.state.keep_place(id, child.painter.layer());
  Ui ui(child);
  body(ui);
  child.end_item();
  // An empty region answers with a rect without size at the cursor, and the parent's used room
  // doesn't grow by it.
  const bool is_empty = child.used == Rect::nothing();
  const Rect rect = is_empty ? Rect{begin, begin} : child.used;
  if (!is_empty) parent.use(rect);
  parent.cursor = child.cursor;
  parent.line = child.line;
  parent.line_empty = child.line_empty;
  return child.respond(rect, id, Sense::hover());
}

}

Response Ui::row(Body body) {
  return nest_row(*region_, row_like(*region_), body);
}
Response Ui::wrapping_row(Body body) {
  Layout layout = row_like(*region_);
  layout.wrap = true;
  return nest_row(*region_, layout, body);
}
Response Ui::column(Body body) {
  return with_layout(Layout::column(), body);
}
Response Ui::centered_column(Body body) {
  return with_layout(Layout::column(Align::Center), body);
}

Response Ui::with_layout(Layout layout, Body body) {
  // Both row directions need the remembered line height, so only columns go on below.
  if (layout.direction != Direction::TopDown) return nest_row(*region_, layout, body);
  const Id id = region_->next_region_id();
  Region child(*region_, id, region_->room_for(id), layout);
  return nest(*region_, child, body);
}

Response Ui::sized(Vec2 size, Layout layout, Body body) {
  const Rect rect = region_->next_rect(size);
  Region child(*region_, region_->next_region_id(), rect, layout);
  // The height is given, so items are centred on all of it from the start and no record of the
  // last pass is needed.
  if (child.is_row() && !layout.wrap) child.line = size.y;
  region_->begin_item();
  const Response response = region_->run(child, body, rect);
  region_->take(response.rect);
  return response;
}

Response Ui::scope(Body body) {
  return scope(region_->next_region_id(), body);
}
// With an id from the caller, the region keeps its identity even if the number of regions before
// it changes.
Response Ui::scope(Id id, Body body) {
  return see_through(*region_, id, true, body);
}
Response Ui::enabled_if(bool enabled, Body body) {
  return see_through(*region_, region_->next_region_id(), enabled, body);
}

// Only the left edge moves, and the contents form a column, whatever the parent's layout is.
Response Ui::indent(float points, Body body) {
  Rect room = region_->room();
  room.min.x += points;
  Region child(*region_, region_->next_region_id(), room, Layout::column());
  return nest(*region_, child, body);
}

// Neither begin_item() nor a take function is called here, so a caller who wants the parent to go
// on below the child must take the room as well.
Response Ui::child(ChildOptions options, Body body) {
  const Id id = options.id ? *options.id : region_->next_region_id();
  Region child(*region_, id, options.rect.value_or(region_->room()), options.layout.value_or(region_->layout));
  if (child.is_row() && !child.layout.wrap)
    child.line = options.rect ? options.rect->height() : region_->style->interact_size.y;
  // A child can be disabled in an enabled parent, but not enabled in a disabled one.
  child.enabled = region_->enabled && options.enabled;
  // With an opacity of 0.8, a newly disabled child gets 0.4. In a disabled parent it gets 0.8,
  // since the parent is already dimmed.
  child.painter.multiply_opacity(options.opacity * (region_->enabled && !options.enabled ? DISABLED_OPACITY : 1));
  return region_->run(child, body);
}

// --- scrolling ---

void Ui::scroll_to(Rect rect, std::optional<Align> align) {
  // Each axis has its own target, and a later call replaces an earlier one, while the distances of
  // scroll_by() add up.
  region_->state.scroll_target = {ScrollTarget{rect.min.x, rect.max.x, align},
                                  ScrollTarget{rect.min.y, rect.max.y, align}};
}
void Ui::scroll_by(Vec2 by) {
  region_->state.scroll_by += by;
}

}
