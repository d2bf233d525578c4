#include <algorithm>
#include <cmath>

#include "toolkit/inside.h"

// What the pointer does to the widgets: events in, clicks and drags filed under ids, answers out.
namespace toolkit {

namespace {

constexpr float CLICK_DISTANCE = 6;  // a pointer that strays further drags
constexpr double CLICK_SECONDS = 0.8;
constexpr double DOUBLE_CLICK_SECONDS = 0.3;
constexpr double LONG_TOUCH_SECONDS = 0.8;
constexpr double WHEEL_SECONDS = 0.1;  // over which a notch is handed out

float distance(Vec2 a, Vec2 b) {
  return std::hypot(a.x - b.x, a.y - b.y);
}

bool finite(Vec2 v) {
  return std::isfinite(v.x) && std::isfinite(v.y);
}

uint32_t for_button(Happened first, PointerButton button) {
  return uint32_t(first) << int(button);
}

// Turns raw events into the input state, in order.
class EventReader {
 public:
  explicit EventReader(ContextState& state) : state_(state), input_(state.input), pointer_(state.input.pointer) {}

  void operator()(event::KeyPress& key) {
    if (!key.pressed)
      input_.keys_down.erase(key.key);
    else
      key.repeat = !input_.keys_down.insert(key.key).second;
  }

  void operator()(const event::PointerMoved& moved) {
    if (!finite(moved.pos)) return;
    move_to(moved.pos);
    pointer_.events.push_back({PointerEvent::Moved, moved.pos});
  }

  void operator()(const event::PointerGone&) { pointer_.latest_pos.reset(); }

  void operator()(const event::PointerPress& press) {
    if (!finite(press.pos) || size_t(press.button) >= state_.presses.size()) return;
    move_to(press.pos);
    pointer_.still_since = input_.time;
    if (press.pressed)
      button_down(press);
    else
      button_up(press);
  }

  void operator()(const event::Wheel& wheel) {
    if (!finite(wheel.delta)) return;
    Vec2 delta = wheel.lines ? wheel.delta * state_.line_speed : wheel.delta;
    if (wheel.modifiers.shift && delta.x == 0) std::swap(delta.x, delta.y);
    (wheel.lines ? state_.wheel_left : input_.scroll_delta) += delta;
  }

  void operator()(const event::Touch& touch) {
    LongTouch& held = state_.touch;
    if (touch.phase == event::Touch::Start)
      held = {touch.id, touch.pos, input_.time, true};
    else if (touch.id == held.finger && (touch.phase != event::Touch::Move || strayed(held.at, touch.pos)))
      held.waiting = false;
  }

  void operator()(const event::WindowFocus& focus) {
    input_.focused = focus.focused;
    if (!focus.focused) input_.keys_down.clear();
  }

  void operator()(const event::Activate& activation) {
    state_.happenings.push_back({activation.target, for_button(CLICKED, PointerButton::Primary), {}});
  }

  void operator()(const auto&) {}

 private:
  static bool strayed(Vec2 from, Vec2 to) { return distance(from, to) > CLICK_DISTANCE; }

  void move_to(Vec2 pos) {
    if (pointer_.latest_pos != pos) pointer_.still_since = input_.time;
    if (pointer_.latest_pos) pointer_.delta += pos - *pointer_.latest_pos;
    pointer_.latest_pos = pointer_.interact_pos = pos;
    for (Press& press : state_.presses)
      if (press.held && strayed(press.at, pos)) press.may_click = false;
    start_drag();
  }

  void button_down(const event::PointerPress& press) {
    state_.drop_focus_on_outside_press(press.pos);
    state_.presses[size_t(press.button)] = {
        .held = true,
        .on = state_.hit(press.pos),
        .at = press.pos,
        .handed_out = press.pos,
        .since = input_.time,
    };
    pointer_.down[size_t(press.button)] = true;
    pointer_.press_origin = press.pos;
    pointer_.events.push_back({PointerEvent::Pressed, press.pos, press.button});
    start_drag();
  }

  void button_up(const event::PointerPress& release) {
    const Press press = std::exchange(state_.presses[size_t(release.button)], {});
    pointer_.down[size_t(release.button)] = false;
    const bool clicks = press.held && press.may_click && input_.time - press.since <= CLICK_SECONDS;
    const int count = clicks ? file_click(press, release) : 0;
    pointer_.events.push_back({PointerEvent::Released, release.pos, release.button, count});
    if (press.dragging) state_.happenings.push_back({press.on.drag, DRAG_STOPPED, release.pos - press.handed_out});
  }

  // How many clicks in a row it is now.
  int file_click(const Press& press, const event::PointerPress& release) {
    const Hit under = state_.hit(release.pos);
    const Id widget = under.click == press.on.click ? under.click : Id{};
    const Click& last = state_.last_click;
    const bool again = last.button == release.button && last.widget == widget &&
                       input_.time - last.time <= DOUBLE_CLICK_SECONDS && last.count < 3;
    const Click click{release.button, release.pos, under.layer, widget, input_.time, again ? last.count + 1 : 1};
    state_.last_click = click;
    state_.clicks.push_back(click);
    if (widget.value) {
      uint32_t bits = for_button(CLICKED, release.button);
      if (click.count == 2 && release.button == PointerButton::Primary) bits |= DOUBLE_CLICKED;
      state_.happenings.push_back({widget, bits, {}});
    }
    return click.count;
  }

  // Only the primary button drags. What nothing else could take as a click is dragged from the press on.
  void start_drag() {
    Press& press = state_.presses[size_t(PointerButton::Primary)];
    if (!press.held || press.dragging || !press.on.drag.value) return;
    if (press.on.click.value && press.may_click) return;
    press.dragging = true;
    state_.happenings.push_back({press.on.drag, DRAG_STARTED, {}});
  }

  ContextState& state_;
  InputState& input_;
  PointerState& pointer_;
};

// A held finger that did not move is a secondary click.
void watch_touch(ContextState& state) {
  LongTouch& touch = state.touch;
  if (!touch.waiting) return;
  const double held = state.input.time - touch.since;
  if (held < LONG_TOUCH_SECONDS) return state.redraws.ask(LONG_TOUCH_SECONDS - held, std::source_location::current());
  touch.waiting = false;
  Press& press = state.presses[size_t(PointerButton::Primary)];
  if (press.on.click.value) state.happenings.push_back({press.on.click, LONG_TOUCHED, {}});
  press.may_click = false;
  press.on = {};
}

void hand_out_wheel(ContextState& state) {
  Vec2& left = state.wheel_left;
  if (left == Vec2{}) return;
  const auto share = float(std::clamp(state.input.dt / WHEEL_SECONDS * 2, 0., 1.));
  const Vec2 part = std::max(std::abs(left.x), std::abs(left.y)) < 1 ? left : left * share;
  state.input.scroll_delta += part;
  left -= part;
  if (left != Vec2{}) state.redraws.ask(0, std::source_location::current());
}

}

void ContextState::take_events(RawInput& raw) {
  PointerState& pointer = input.pointer;
  pointer.interact_pos = pointer.latest_pos;
  if (!pointer.any_down()) pointer.press_origin.reset();
  input.modifiers = raw.modifiers;
  input.focused = raw.focused;
  input.events = std::move(raw.events);

  EventReader reader(*this);
  for (Event& event : input.events) std::visit(reader, event);
  watch_touch(*this);
  hand_out_wheel(*this);

  Press& press = presses[size_t(PointerButton::Primary)];
  if (press.dragging && pointer.interact_pos) {
    happenings.push_back({press.on.drag, DRAGGED, *pointer.interact_pos - press.handed_out});
    press.handed_out = *pointer.interact_pos;
  }
}

// Time, positions, held buttons and keys stay; what happened has happened.
void ContextState::repeat_without_events() {
  input.events.clear();
  input.dropped_files.clear();
  input.scroll_delta = {};
  input.pointer.events.clear();
  input.pointer.delta = {};
  end_pointer();
  const Press& press = presses[size_t(PointerButton::Primary)];
  if (press.dragging) happenings.push_back({press.on.drag, DRAGGED, {}});
}

Hit ContextState::hit(Vec2 pos) const {
  Hit found;
  const Layer* area = layer_at(pos);
  if (!area && !input.screen_rect.contains(pos)) return found;
  found.layer = area ? area->id : PANEL_LAYER;
  const Vec2 inside = inside_layer(found.layer, pos);

  bool click_is_covered = false;
  for (const WidgetRecord& widget : before.widgets) {
    if (widget.layer != *found.layer || !widget.placed || !(widget.sense.click || widget.sense.drag)) continue;
    if (!widget.rect.contains(inside) || !widget.clip.contains(inside)) continue;
    const Id taker = widget.enabled ? widget.id : Id{};
    if (widget.sense.click) found.click = taker;
    if (widget.sense.drag) found.drag = taker;
    click_is_covered = !widget.sense.click;
  }
  if (click_is_covered) found.click = {};
  return found;
}

void ContextState::find_under_pointer() {
  under_pointer = {};
  hover_only.clear();
  pointer_inside.reset();
  const auto pos = input.pointer.latest_pos;
  if (!pos) return;
  under_pointer = hit(*pos);
  if (!under_pointer.layer) return;
  const Vec2 inside = inside_layer(under_pointer.layer, *pos);
  pointer_inside = inside;
  for (const WidgetRecord& widget : before.widgets)
    if (widget.layer == *under_pointer.layer && widget.placed && !widget.sense.click && !widget.sense.drag &&
        widget.rect.contains(inside) && widget.clip.contains(inside))
      hover_only.push_back(widget.id);
}

uint32_t ContextState::pointer_answer(WidgetRecord& widget) const {
  uint32_t answer = 0;
  const auto covers = [&](Vec2 pos) { return widget.rect.contains(pos) && widget.clip.contains(pos); };
  if (pointer_inside && widget.layer == *under_pointer.layer && covers(*pointer_inside)) answer |= CONTAINS_POINTER;

  bool any_held = false;
  for (const Press& press : presses) {
    if (!press.held) continue;
    any_held = true;
    if (press.on.click != widget.id && press.on.drag != widget.id) continue;
    answer |= DOWN;
    if ((answer & CONTAINS_POINTER) || (press.dragging && press.on.drag == widget.id)) answer |= HOVERED;
  }
  if (!any_held) {
    const bool acts = widget.sense.click || widget.sense.drag;
    if (acts ? widget.id == under_pointer.click || widget.id == under_pointer.drag
             : !hover_only.empty() && std::ranges::find(hover_only, widget.id) != hover_only.end())
      answer |= HOVERED;
  }
  for (const Happening& happening : happenings) {
    if (happening.id != widget.id) continue;
    answer |= happening.bits;
    widget.drag_delta += happening.delta;
  }
  if (answer && input.pointer.interact_pos)
    widget.pointer_pos = inside_layer(widget.layer, *input.pointer.interact_pos);
  for (const Click& click : clicks) {
    const bool within = click.layer == widget.layer && covers(inside_layer(widget.layer, click.pos));
    if (within) answer |= for_button(CLICKED_WITHIN, click.button);
    if (click.button == PointerButton::Primary && !widget.rect.contains(inside_layer(widget.layer, click.pos)))
      answer |= CLICKED_ELSEWHERE;
  }
  return answer;
}

void ContextState::end_pointer() {
  clicks.clear();
  happenings.clear();
}

// The window manager took the pointer: the release will never come.
void ContextState::forget_presses() {
  presses = {};
  std::ranges::fill(input.pointer.down, false);
}

}
