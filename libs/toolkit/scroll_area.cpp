#include <algorithm>
#include <cmath>

#include "toolkit/containers.h"
#include "toolkit/region.h"

namespace toolkit {

namespace {

constexpr double EASE_SECONDS = 0.2;
constexpr float AT_END = 1;  // points from the end that still count as the end

float& along(Vec2& v, int axis) {
  return axis == 0 ? v.x : v.y;
}
float along(const Vec2& v, int axis) {
  return axis == 0 ? v.x : v.y;
}

// What an area remembers besides its offset.
struct ScrollMemory {
  Vec2 content, viewport;  // of the last pass
  bool measured = false;
  bool at_end[2]{true, true};
  struct Ease {
    float from = 0, to = 0;
    double since = 0;
  };
  std::optional<Ease> ease[2];
  float grabbed_at[2]{};  // where on the handle, while it is dragged
};

struct Scroll {
  const ScrollArea& area;
  Region& parent;
  ContextState& state;
  Id id;
  ScrollMemory& memory;
  Vec2 offset;
  Rect viewport{};
  Vec2 content{};
  Vec2 beside{};  // what the bars take from the content

  bool scrolls(int axis) const { return axis == 0 ? area.horizontal : area.vertical; }
  bool shows_bar(int axis, bool overflows) const {
    return scrolls(axis) && (area.bars == ScrollArea::Always || (area.bars == ScrollArea::WhenNeeded && overflows));
  }
  float end(int axis) const { return std::max(0.f, along(content, axis) - along(viewport.size(), axis)); }
  const ScrollStyle& look() const { return parent.style->scroll; }

  Vec2 make_room();
  Vec2 shown_offset(Vec2 room);
  void draw_content(Vec2 start, Vec2 room, FunctionRef<void(Ui&, Rect)> body);
  void ease(int axis);
  void follow_end();
  void follow_targets(const std::array<std::optional<ScrollTarget>, 2>& outer, Vec2 outer_by);
  void go_to(int axis, float target);
  void take_wheel();
  void draw_bars(const Rect& whole, bool is_over);
  void draw_bar(int axis, const Rect& track, bool is_over);
};

// Solid bars are beside the content while there is something to scroll, so they reduce its room.
Vec2 Scroll::make_room() {
  const float solid = look().floating ? 0 : look().inner_margin + look().bar_width + look().outer_margin;
  for (int axis = 0; axis < 2; ++axis)
    if (shows_bar(axis, along(memory.content, axis) > along(memory.viewport, axis) + 0.5f))
      along(beside, 1 - axis) = solid;

  Vec2 room = parent.room().size() - beside;
  for (int axis = 0; axis < 2; ++axis) {
    float& side = along(room, axis);
    side = std::max(0.f, std::min(side, along(area.max_size, axis) - along(beside, axis)));
    if (scrolls(axis)) side = std::max(side, along(area.min_scrolled, axis));
  }
  return room;
}

// Rounded to whole pixels, and limited by the content of the last pass.
Vec2 Scroll::shown_offset(Vec2 room) {
  if (area.offset) {
    offset = *area.offset;
    for (auto& ease : memory.ease) ease.reset();
  }
  for (int axis = 0; axis < 2; ++axis) ease(axis);
  Vec2 shown{};
  for (int axis = 0; axis < 2; ++axis) {
    if (!scrolls(axis)) continue;
    const float last_end = std::max(0.f, along(memory.content, axis) - along(room, axis));
    const float wanted = std::max(0.f, along(offset, axis));
    along(shown, axis) = parent.snap(memory.measured ? std::min(wanted, last_end) : wanted);
  }
  return shown;
}

void Scroll::draw_content(Vec2 start, Vec2 room, FunctionRef<void(Ui&, Rect)> body) {
  constexpr float ENDLESS = std::numeric_limits<float>::infinity();
  const Vec2 shown = shown_offset(room), origin = start - shown;
  const Vec2 end{area.horizontal ? ENDLESS : origin.x + room.x, area.vertical ? ENDLESS : origin.y + room.y};
  const Align align = area.horizontal || parent.is_row() ? Align::Min : parent.layout.cross;
  Region contents(parent, id, {origin, end}, Layout::column(align));
  contents.painter = parent.painter.with_clip(parent.painter.clip().intersect(Rect::from_size(start, room)));
  contents.at_least({0, 0});
  state.keep_place(id, contents.painter.layer());
  Ui inside(contents);
  body(inside, Rect::from_size(shown, room));
  content = contents.used_rect().max - origin;
}

// Moves on smoothly towards the target of scroll_to().
void Scroll::ease(int axis) {
  auto& ease = memory.ease[axis];
  if (!ease) return;
  const float t = float(std::min(1., (state.input.time - ease->since) / EASE_SECONDS));
  along(offset, axis) = std::lerp(ease->from, ease->to, t * t * (3 - 2 * t));
  if (t >= 1)
    ease.reset();
  else
    state.context->request_redraw();
}

void Scroll::go_to(int axis, float target) {
  target = std::clamp(target, 0.f, end(axis));
  if (area.animated && !parent.sizing && std::abs(target - along(offset, axis)) > 1) {
    auto& ease = memory.ease[axis];
    if (ease && std::abs(ease->to - target) < 1) return;  // on its way there
    ease = {along(offset, axis), target, state.input.time};
  } else {
    along(offset, axis) = target;
    memory.ease[axis].reset();
  }
  state.context->request_redraw();
}

// Without an alignment, the smallest movement that shows the target.
float scroll_distance(const ScrollTarget& target, float from, float to) {
  if (!target.align) {
    if (target.min < from || target.max - target.min > to - from) return target.min - from;
    return std::max(0.f, target.max - to);
  }
  constexpr float SHARES[]{0, 0.5f, 1};  // by Align
  return std::lerp(target.min - from, target.max - to, SHARES[size_t(*target.align)]);
}

void Scroll::follow_targets(const std::array<std::optional<ScrollTarget>, 2>& outer, Vec2 outer_by) {
  for (int axis = 0; axis < 2; ++axis) {
    auto& target = state.scroll_target[axis];
    float& by = along(state.scroll_by, axis);
    if (scrolls(axis)) {
      if (target)
        go_to(axis,
              along(offset, axis) + scroll_distance(*target, along(viewport.min, axis), along(viewport.max, axis)));
      if (by != 0) {
        along(offset, axis) -= by;
        memory.ease[axis].reset();
        state.context->request_redraw();
      }
      target = outer[axis];
      by = along(outer_by, axis);
    } else {
      if (!target) target = outer[axis];
      by += along(outer_by, axis);
    }
  }
}

void Scroll::follow_end() {
  for (int axis = 0; axis < 2; ++axis) {
    if (!area.stick_to_end || !scrolls(axis) || !memory.at_end[axis] || memory.ease[axis]) continue;
    if (std::abs(end(axis) - along(offset, axis)) < 0.01f) continue;
    along(offset, axis) = end(axis);
    state.context->request_discard("a scroll area stays at its end");
  }
}

// Takes only what this area can scroll; the rest is for the area around it.
void Scroll::take_wheel() {
  for (int axis = 0; axis < 2; ++axis) {
    float& delta = along(state.input.scroll_delta, axis);
    if (!scrolls(axis) || delta == 0) continue;
    if (delta > 0 ? along(offset, axis) <= 0 : along(offset, axis) >= end(axis)) continue;
    along(offset, axis) -= delta;
    delta = 0;
    memory.ease[axis].reset();
    state.context->request_redraw();
  }
}

float mix(float from, float to, float t) {
  return from + (to - from) * t;
}

void Scroll::draw_bar(int axis, const Rect& track, bool is_over) {
  const float length = along(track.size(), axis);
  const float visible = along(viewport.size(), axis), whole = std::max(visible, along(content, axis));
  const float handle_length = std::min(length, std::max(look().handle_min_length, length * visible / whole));
  const float way = length - handle_length;
  const float start = along(track.min, axis);
  const auto handle_start = [&] { return end(axis) > 0 ? start + way * along(offset, axis) / end(axis) : start; };

  const Id bar_id = id.with("bar", axis);
  const Response bar = parent.respond(track, bar_id, {.click = true, .drag = true});  // not focusable: no key moves it
  const bool held = bar.down() || bar.dragged() || bar.drag_stopped();
  const auto pointer = state.input.pointer.interact_pos;
  if (held && pointer && way > 0) {
    const float at = along(*pointer, axis);
    float& grabbed = memory.grabbed_at[axis];
    if (state.input.pointer.pressed(PointerButton::Primary)) {
      grabbed = at - handle_start();
      if (grabbed < 0 || grabbed > handle_length) grabbed = handle_length / 2;
    }
    along(offset, axis) = std::clamp((at - grabbed - start) / way, 0.f, 1.f) * end(axis);
    memory.ease[axis].reset();
  }

  const float shown = state.context->animate_bool(bar_id, is_over || held);
  const float near = state.context->animate_bool(bar_id.with("near"), bar.hovered() || held);
  const auto opacity = [&](const float(&levels)[3]) { return mix(mix(levels[0], levels[1], shown), levels[2], near); };
  const Visuals& visuals = parent.style->visuals;
  const WidgetLook& widget = held ? visuals.active : bar.hovered() ? visuals.hovered : visuals.inactive;

  // A floating bar is very thin until the pointer comes near.
  Rect painted = track;
  if (look().floating) {
    const float width = mix(look().floating_width, look().bar_width, near);
    (axis == 0 ? painted.min.y : painted.min.x) = (axis == 0 ? track.max.y : track.max.x) - width;
  }
  const float radius = std::min(painted.width(), painted.height()) / 2;
  parent.painter.rect(painted, CornerRadii::same(radius),
                      visuals.extreme_bg.scaled(opacity(look().background_opacity)));
  Rect handle = painted;
  (axis == 0 ? handle.min.x : handle.min.y) = parent.snap(handle_start());
  (axis == 0 ? handle.max.x : handle.max.y) = parent.snap(handle_start() + handle_length);
  const Colour colour = look().foreground_colour ? widget.foreground.colour : widget.fill;
  parent.painter.rect(handle, CornerRadii::same(radius), colour.scaled(opacity(look().handle_opacity)));
}

// The bar's room: within the area, or beside it if the margin is negative.
Rect track_of(const Rect& outer, const Rect& viewport, int axis, const ScrollStyle& look) {
  Rect track = viewport;
  const float width = look.bar_width, margin = look.outer_margin;
  if (axis == 0) {
    track.max.y = outer.max.y - margin;
    track.min.y = track.max.y - width;
  } else {
    track.max.x = outer.max.x - margin;
    track.min.x = track.max.x - width;
  }
  return axis == 0 ? track.grown(-1, 0) : track.grown(0, -1);
}

void Scroll::draw_bars(const Rect& whole, bool is_over) {
  for (int axis = 0; axis < 2; ++axis) {
    if (!scrolls(axis)) continue;
    const bool overflows = end(axis) > 0.5f;
    const float solid = along(beside, 1 - axis);
    if (shows_bar(axis, overflows)) draw_bar(axis, track_of(whole, viewport, axis, look()), is_over);
    float& moved = along(offset, axis);
    moved = std::clamp(moved, 0.f, end(axis));
    memory.at_end[axis] = moved >= end(axis) - AT_END;
    // A new solid bar takes room from the content, which must be laid out again.
    if (area.bars == ScrollArea::WhenNeeded && !look().floating && overflows && solid == 0)
      state.context->request_discard("a scroll bar came");
  }
}

// All the room, but enough to scroll in. If the room is endless, the size of the content.
float taken_side(float content, float room, float least, bool scrolls) {
  if (!std::isfinite(room)) return content;
  return scrolls ? std::max(room, std::min(least, content)) : room;
}

}

ScrollOutput ScrollArea::show_viewport(Ui& ui, FunctionRef<void(Ui&, Rect)> body) const {
  Region& parent = ui.region();
  ContextState& state = parent.state;
  const Id own_id = id.value ? id : parent.next_region_id();
  Scroll scroll{*this,
                parent,
                state,
                own_id,
                state.store.get_or_insert<ScrollMemory>(own_id),
                state.store.get_or_insert<ScrollState>(own_id).offset};
  if (content) scroll.memory.content = *content;
  const Vec2 start = parent.room().min, room = scroll.make_room();

  parent.begin_item();
  // Scroll requests from the contents are for this area first.
  const auto outer_target = std::exchange(state.scroll_target, {});
  const Vec2 outer_by = std::exchange(state.scroll_by, {});
  scroll.draw_content(start, room, body);
  Vec2 size{taken_side(scroll.content.x, room.x, min_scrolled.x, horizontal),
            taken_side(scroll.content.y, room.y, min_scrolled.y, vertical)};
  if (shrink_y) size.y = std::min(size.y, scroll.content.y);
  scroll.viewport = Rect::from_size(start, size);
  scroll.follow_end();
  scroll.follow_targets(outer_target, outer_by);

  const Rect whole = Rect::from_size(start, size + scroll.beside);
  parent.take(whole);
  const bool is_over = parent.respond(whole, own_id, Sense::hover()).contains_pointer();
  if (is_over && parent.enabled) scroll.take_wheel();
  scroll.draw_bars(whole, is_over);

  scroll.memory.measured = true;
  scroll.memory.content = scroll.content;
  scroll.memory.viewport = size;
  state.store.set(own_id, ScrollState{scroll.offset});
  return {own_id, scroll.offset, scroll.content, scroll.viewport};
}

ScrollOutput ScrollArea::show(Ui& ui, Body body) const {
  return show_viewport(ui, [&](Ui& ui, Rect) { body(ui); });
}

ScrollOutput ScrollArea::show_rows(Ui& ui, float row_height, size_t rows,
                                   FunctionRef<void(Ui&, size_t first, size_t end)> body) const {
  return show_viewport(ui, [&](Ui& ui, Rect visible) {
    const float spacing = ui.region().style->item_spacing.y;
    const float pitch = row_height + spacing;
    // Draws one more row at either end, so that the arrow keys find the row beyond the edge.
    const size_t first = std::min(rows, size_t(std::max(0.f, visible.min.y / pitch - 1)));
    const size_t end = std::min(rows, size_t(std::ceil(std::max(0.f, visible.max.y / pitch + 1))));
    const float whole = rows > 0 ? float(rows) * pitch - spacing : 0;
    ui.region().at_least({0, whole});
    ui.region().advance(float(first) * pitch);
    body(ui, first, std::max(first, end));
  });
}

}
