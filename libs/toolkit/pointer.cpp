#include "toolkit/pointer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "toolkit/inside.h"

namespace toolkit {

namespace {

constexpr double CLICK_SECONDS = 0.8;
constexpr double DOUBLE_CLICK_SECONDS = 0.3;
constexpr double LONG_TOUCH_SECONDS = 0.8;
constexpr double WHEEL_SECONDS = 0.1;  // the time over which the scrolling of a notch is spread

bool finite(Vec2 v) {
  return std::isfinite(v.x) && std::isfinite(v.y);
}

uint32_t for_button(Happened first, PointerButton button) {
  return uint32_t(first) << int(button);
}

}

void Pointer::take_events() {
  PointerState& pointer = state_.input.pointer;
  pointer.events.clear();
  pointer.delta = {};
  if (mouse_) pointer.latest_pos = *mouse_ + carried_by_;
  pointer.interact_pos = pointer.latest_pos;
  if (!pointer.any_down()) pointer.press_origin.reset();

  for (Event& event : std::exchange(state_.input.events, {})) {
    if (const auto* press = std::get_if<event::PointerPress>(&event); press && ignores(*press)) continue;
    std::visit([this](const auto& each) { read(each); }, event);
    state_.input.events.push_back(std::move(event));
  }
  watch_touch();
  hand_out_wheel();
  if (Press& press = primary(); press.dragging && pointer.interact_pos) {
    happenings_.push_back({press.on.drag, DRAGGED, *pointer.interact_pos - press.handed_out});
    press.handed_out = *pointer.interact_pos;
  }
  look_under_pointer();
}

void Pointer::repeat_without_events() {
  state_.input.pointer.events.clear();
  state_.input.pointer.delta = {};
  end_pass();
  if (primary().dragging) happenings_.push_back({primary().on.drag, DRAGGED, {}});
  look_under_pointer();
}

void Pointer::end_pass() {
  clicks_.clear();
  happenings_.clear();
}

void Pointer::end_frame(const HeldKeys::Place& keys) {
  end_pass();
  Picture& picture = sight_.note(state_.now, popouts_, state_.input.time);
  go_along();
  picture.hand = rests_at_;
  picture.carried_by = carried_by_;
  picture.keys = keys;
}

Pointer::Thing Pointer::under(const PassRecord& picture, Vec2 pos, Vec2 carried_by) {
  const WidgetRecord* thing = picture.thing_at(pos);
  return thing ? Thing{thing->id, thing->rect.min - carried_by} : Thing();
}

// Lets a resting pointer go along with the control under it. So in a busy channel, a click hits the message that was
// there, which is also the one shown as hovered.
void Pointer::go_along() {
  if (!mouse_ || primary().dragging) return;
  const double now = state_.input.time;
  const auto press = std::ranges::find_if(presses_, [](const Press& press) { return press.held && press.may_click; });
  const bool is_held = press != presses_.end();
  const double left = meant_.last + SECONDS_TO_SEE - now;  // until then, changes are the answer to a press
  if (!is_held && left > 0) {
    if (carried_by_ != Vec2{}) state_.redraws.ask(left);
    return;
  }
  const Thing meant = is_held ? press->under : under(sight_.meant(now).widgets, *mouse_);
  const WidgetRecord* thing = state_.now.find(meant.id);
  const Vec2 by = thing ? thing->rect.min - meant.at : Vec2{};
  const bool is_covered = thing && state_.now.thing_at(*mouse_ + by) != thing;
  const Vec2 before = std::exchange(carried_by_, is_covered ? Vec2{} : by);
  if (carried_by_ != before) return state_.redraws.ask(0);
  if (carried_by_ != Vec2{} && !is_held) state_.redraws.ask(SECONDS_TO_REACT);
}

void Pointer::follow(Vec2 hand) {
  constexpr double SECONDS_OF_HOVERING = 0.1;  // a control may change within this time because the pointer has come
  if (!has_strayed(rests_at_, hand)) return;
  rests_at_ = hand;
  carried_by_ = {};
  meant_ = {};
  sight_.expect(state_.input.time + SECONDS_OF_HOVERING);
}

Id Pointer::seen_at(Vec2 pos, double time) const {
  const Picture& picture = sight_.shown(time);
  return on_top(picture.widgets, has_strayed(picture.hand, pos) ? pos : pos + picture.carried_by).named;
}

void Pointer::forget_presses() {
  presses_ = {};
  std::ranges::fill(state_.input.pointer.down, false);
}

double Pointer::time_of(const event::PointerPress& press) const {
  return press.time.value_or(state_.input.time);
}

// Whether to ignore a press, since it can't have been meant for what is there now. Its release is ignored, too.
bool Pointer::ignores(const event::PointerPress& press) {
  if (!finite(press.pos) || size_t(press.button) >= presses_.size()) return true;
  bool& is_ignored = presses_[size_t(press.button)].is_ignored;
  if (!press.pressed) return std::exchange(is_ignored, false);
  follow(press.pos);
  const Vec2 place = press.pos + carried_by_;
  const OnTop there = on_top(state_.before, place);
  const WidgetRecord* thing = state_.before.thing_at(place);
  const double time = time_of(press);
  has_missed_ = press.seen.value_or(there.named) != there.named;
  const bool is_seen = !thing || was_seen(*thing, press.pos, time);
  is_ignored = !means(there, press, time) || !is_seen || has_missed_;
  if (!is_ignored && meant_.presses == 1) meant_.picture = sight_.shown(time);
  return is_ignored;
}

// Whether the press was meant for what is there now. Also notes the press.
bool Pointer::means(const OnTop& there, const event::PointerPress& press, double time) {
  constexpr int MOST_CLICKS = 3;  // in a row
  const bool is_first = meant_.presses == 0, may_be_answer = time - meant_.last < 2 * SECONDS_TO_SEE;
  const bool goes_on =
      meant_.button == press.button && time - meant_.last < SECONDS_TO_SEE && meant_.presses < MOST_CLICKS;
  if (!goes_on) meant_ = {press.button, time, 0, sight_.meant(time, may_be_answer ? SECONDS_TO_SEE : SECONDS_TO_REACT)};
  meant_.last = time;
  ++meant_.presses;
  if (meant_.picture.popouts != popouts_) return false;
  if (!goes_on && carried_by_ != Vec2{}) return true;  // the pointer went along with the target
  const OnTop was = on_top(meant_.picture.widgets, press.pos + (goes_on ? meant_.picture.carried_by : Vec2{}));
  return is_first ? was.control == there.control : was.named == there.named;
}

// Whether the user saw the control when they reached for it, if it must be seen: until then the button there may have
// done something else. A second press on a control that keeps its place isn't meant for what has replaced the control,
// such as another voice channel under "Disconnect".
bool Pointer::was_seen(const WidgetRecord& thing, Vec2 hand, double time) const {
  const WidgetRecord* pressed = meant_.picture.widgets.thing_at(hand);
  if (pressed && pressed->id != thing.id && time - meant_.last < pressed->keeps_place) return false;
  const WidgetRecord* was = sight_.shown(time - SECONDS_TO_DECIDE).widgets.thing_at(hand);
  return !thing.must_be_seen || (was && was->id == thing.id && was->must_be_seen);
}

void Pointer::read(const event::PointerMoved& moved) {
  if (!finite(moved.pos)) return;
  state_.input.pointer.events.push_back({PointerEvent::Moved, move_to(moved.pos)});
}

void Pointer::read(const event::PointerGone&) {
  state_.input.pointer.latest_pos.reset();
  mouse_.reset();
  carried_by_ = {};
}

void Pointer::read(const event::PointerPress& press) {
  const Vec2 place = move_to(press.pos);
  state_.input.pointer.still_since = state_.input.time;
  if (press.pressed)
    button_down(press, place);
  else
    button_up(press, place);
}

void Pointer::read(const event::Wheel& wheel) {
  if (!finite(wheel.delta)) return;
  meant_ = {};
  carried_by_ = {};
  sight_.expect(state_.input.time + SECONDS_TO_SEE);
  Vec2 delta = wheel.lines ? wheel.delta * state_.line_speed : wheel.delta;
  if (wheel.modifiers.shift && delta.x == 0) std::swap(delta.x, delta.y);
  (wheel.lines ? wheel_left_ : state_.input.scroll_delta) += delta;
}

void Pointer::read(const event::Touch& touch) {
  if (touch.phase == event::Touch::Start) touch_ = {touch.id, touch.pos, state_.input.time, true};
  if (touch.id != touch_.finger) return;
  if (touch_.waiting && !has_strayed(touch_.at, touch.pos)) {
    touch_.waiting = touch.phase <= event::Touch::Move;
    return;
  }
  const Vec2 way = touch.pos - touch_.at;
  if (std::exchange(touch_.waiting, false) && scrolls(way)) {
    touch_.scrolling = true;
    primary().may_click = false;
    primary().on = {};
  }
  if (!touch_.scrolling) return;
  touch_.at = touch.pos;
  read(event::Wheel{false, way, {}});
}

// Whether a finger that moves this way scrolls. It doesn't if it drags something: a handle, or a slider in its own
// direction.
bool Pointer::scrolls(Vec2 way) const {
  const WidgetRecord* thing = state_.before.find(presses_[size_t(PointerButton::Primary)].on.drag);
  if (!thing) return true;
  const bool is_upright = thing->rect.height() > thing->rect.width();
  return thing->sense.focusable && !is_upright && std::abs(way.y) > std::abs(way.x);
}

void Pointer::read(const event::Activate& activation) {
  happenings_.push_back({activation.target, CLICKED, {}});
}

Vec2 Pointer::move_to(Vec2 pos) {
  PointerState& pointer = state_.input.pointer;
  if (mouse_ != pos) pointer.still_since = state_.input.time;
  if (mouse_) pointer.delta += pos - *mouse_;
  mouse_ = pos;
  follow(pos);
  const Vec2 place = pos + carried_by_;
  pointer.latest_pos = pointer.interact_pos = place;
  for (Press& press : presses_)
    if (press.held && has_strayed(press.at, pos)) press.may_click = false;
  start_drag();
  return place;
}

void Pointer::button_down(const event::PointerPress& press, Vec2 place) {
  state_.focus.press_at(place);
  presses_[size_t(press.button)] = {
      .held = true,
      .on = hit(state_.before, place),
      .at = press.pos,
      .handed_out = place,
      .since = time_of(press),
      .under = under(state_.before, place, carried_by_),
  };
  PointerState& pointer = state_.input.pointer;
  pointer.down[size_t(press.button)] = true;
  pointer.press_origin = place;
  pointer.events.push_back({PointerEvent::Pressed, place, press.button});
  start_drag();
}

void Pointer::button_up(const event::PointerPress& release, Vec2 place) {
  const Press press = std::exchange(presses_[size_t(release.button)], {});
  PointerState& pointer = state_.input.pointer;
  pointer.down[size_t(release.button)] = false;
  const bool clicks = press.held && press.may_click && time_of(release) - press.since <= CLICK_SECONDS;
  pointer.events.push_back(
      {PointerEvent::Released, place, release.button, clicks ? count_click(press, release, place) : 0});
  if (press.dragging) happenings_.push_back({press.on.drag, DRAG_STOPPED, place - press.handed_out});
}

// How many clicks in a row there have been with this one.
int Pointer::count_click(const Press& press, const event::PointerPress& release, Vec2 place) {
  const Hit under = hit(state_.before, place);
  const Id widget = under.click == press.on.click ? under.click : Id{};
  const double now = time_of(release);
  const bool again = last_click_.button == release.button && last_click_.widget == widget &&
                     now - last_click_.time <= DOUBLE_CLICK_SECONDS && last_click_.count < 3;
  last_click_ = {release.button, place, under.layer, widget, now, again ? last_click_.count + 1 : 1};
  clicks_.push_back(last_click_);
  if (widget.value) {
    const bool is_double = last_click_.count == 2 && release.button == PointerButton::Primary;
    happenings_.push_back({widget, for_button(CLICKED, release.button) | (is_double ? DOUBLE_CLICKED : 0), {}});
  }
  return last_click_.count;
}

// Only the primary button drags. If nothing there takes clicks, the drag starts with the press.
void Pointer::start_drag() {
  Press& press = primary();
  if (!press.held || press.dragging || !press.on.drag.value) return;
  if (press.on.click.value && press.may_click) return;
  press.dragging = true;
  happenings_.push_back({press.on.drag, DRAG_STARTED, {}});
}

// A finger held still is a secondary click.
void Pointer::watch_touch() {
  if (!touch_.waiting) return;
  const double held = state_.input.time - touch_.since;
  if (held < LONG_TOUCH_SECONDS) return state_.redraws.ask(LONG_TOUCH_SECONDS - held);
  touch_.waiting = false;
  Press& press = primary();
  if (press.on.click.value) happenings_.push_back({press.on.click, LONG_TOUCHED, {}});
  press.may_click = false;
  press.on = {};
}

void Pointer::hand_out_wheel() {
  if (wheel_left_ == Vec2{}) return;
  const auto share = float(std::clamp(state_.input.dt / WHEEL_SECONDS * 2, 0., 1.));
  const bool is_little = std::max(std::abs(wheel_left_.x), std::abs(wheel_left_.y)) < 1;
  const Vec2 part = is_little ? wheel_left_ : wheel_left_ * share;
  state_.input.scroll_delta += part;
  wheel_left_ -= part;
  if (wheel_left_ != Vec2{}) state_.redraws.ask(0);
}

Pointer::Hit Pointer::hit(const PassRecord& picture, Vec2 pos) const {
  Hit found;
  const LayerId layer = picture.touched_at(pos);
  if (layer == PANEL_LAYER && !state_.input.screen_rect.contains(pos)) return found;
  found.layer = layer;

  bool click_is_covered = false;  // by something that can only be dragged
  for (const WidgetRecord& widget : picture.widgets) {
    if (widget.layer != layer || !widget.acts() || !widget.covers(pos)) continue;
    found.name = widget.name;
    const Id taker = widget.enabled ? widget.id : Id{};
    if (widget.sense.click) found.click = taker;
    if (widget.sense.drag) found.drag = taker;
    click_is_covered = !widget.sense.click;
  }
  if (click_is_covered) found.click = {};
  return found;
}

OnTop Pointer::on_top(const PassRecord& picture, Vec2 pos) const {
  const Hit found = hit(picture, pos);
  const Id control =
      found.layer ? Id::of(found.layer->order, found.layer->id, found.click, found.drag) : Id::of("none");
  return {control, control.with(found.name)};
}

void Pointer::look_under_pointer() {
  under_ = {};
  hover_only_.clear();
  inside_.reset();
  const auto pos = state_.input.pointer.latest_pos;
  if (!pos) return;
  under_ = hit(state_.before, *pos);
  if (!under_.layer) return;
  inside_ = pos;
  for (const WidgetRecord& widget : state_.before.widgets)
    if (widget.layer == *under_.layer && !widget.acts() && widget.covers(*inside_)) hover_only_.push_back(widget.id);
}

uint32_t Pointer::answer(WidgetRecord& widget) const {
  uint32_t answer = 0;
  if (inside_ && widget.layer == *under_.layer && widget.covers(*inside_)) answer |= CONTAINS_POINTER;

  bool any_held = false;
  for (const Press& press : presses_) {
    if (!press.held) continue;
    any_held = true;
    if (press.on.click != widget.id && press.on.drag != widget.id) continue;
    answer |= DOWN;
    if ((answer & CONTAINS_POINTER) || (press.dragging && press.on.drag == widget.id)) answer |= HOVERED;
  }
  if (!any_held) {
    const bool is_hovered = widget.acts() ? widget.id == under_.click || widget.id == under_.drag
                                          : std::ranges::find(hover_only_, widget.id) != hover_only_.end();
    if (is_hovered) answer |= HOVERED;
  }

  for (const Happening& happening : happenings_) {
    // The widget may have stopped taking clicks since the last pass.
    if (happening.id != widget.id || !widget.acts()) continue;
    answer |= happening.bits;
    widget.drag_delta += happening.delta;
  }
  for (const Click& click : clicks_) {
    if (click.layer == widget.layer && widget.covers(click.pos)) answer |= for_button(CLICKED_WITHIN, click.button);
    if (click.button == PointerButton::Primary && !widget.rect.contains(click.pos)) answer |= CLICKED_ELSEWHERE;
  }

  if (const auto pos = state_.input.pointer.interact_pos; pos && answer) widget.pointer_pos = *pos - carried_by_;
  return answer;
}

bool Pointer::drags(Id id) const {
  const auto is_it = [id](const Happening& happening) { return happening.id == id; };
  return std::ranges::any_of(presses_, [id](const Press& press) { return press.held && press.on.drag == id; }) ||
         std::ranges::any_of(happenings_, is_it);
}

bool Pointer::is_used() const {
  return std::ranges::any_of(presses_, [](const Press& press) { return press.on.click.value || press.on.drag.value; });
}

bool Pointer::meets_anything() const {
  return under_.click.value || under_.drag.value || (under_.layer && *under_.layer != PANEL_LAYER);
}

}
