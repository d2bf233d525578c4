/*
 * Carries out a way step by step with simulated input. walk splits it, take_step picks the action
 * by the first word, and come_to_rest settles between steps so that the next one meets a finished
 * screen. Pointer steps go through point_at, which asks find_target for the best match and turns
 * the wheel until it is within reach; the public hover and click join there with a control's id
 * instead of a name. What can't be reached or doesn't come in time ends in OutOfReach.
 */
#include "testing/walk.h"

#include <algorithm>
#include <chrono>
#include <ranges>
#include <stdexcept>
#include <thread>

#include <fmt/format.h>

#include "toolkit/inside.h"
#include "toolkit/widget_details.h"

namespace testing {
namespace {

using toolkit::Key, toolkit::PointerButton, toolkit::Rect, toolkit::Vec2, toolkit::WidgetNode;

struct Stroke {
  std::string_view name;
  Key key;
  toolkit::Modifiers modifiers{};
};
constexpr Stroke STROKES[] = {{"Enter", Key::Enter},
                              {"Escape", Key::Escape},
                              {"Tab", Key::Tab},
                              {"Ctrl+A", Key::A, {.ctrl = true}},
                              {"Ctrl+K", Key::K, {.ctrl = true}},
                              {"Ctrl+/", Key::Slash, {.ctrl = true}}};

struct Wanted {
  std::string_view name;
  std::optional<toolkit::Id> id{};  // if given, the name is only for the error message
};

struct Target {
  Rect rect;
  bool is_in_reach;  // neither scrolled out of sight nor under another layer
};

// Of several matches, takes one within reach, otherwise one of the topmost layer. Among those, a control comes before a
// text, and the one drawn last before earlier ones.
std::optional<Target> find_target(SignedIn& client, const Wanted& wanted) {
  toolkit::ContextState& state = state_of(client.screen.ctx());
  std::optional<Target> best;
  std::pair<bool, ptrdiff_t> best_rank{false, -1};
  const auto consider = [&](const Rect& rect, const Rect& clip, toolkit::Id layer) {
    const auto& layers = state.layers.painted();
    const auto own = std::ranges::find(layers, layer, [](const auto& each) { return each.first.id; });
    const auto on_top = client.screen.ctx().layer_at(rect.center());
    const bool is_in_reach = clip.contains(rect.center()) && (!on_top || on_top->id == layer);
    // Pairs compare by reach first: a match in reach on layer 0, {true, 0}, beats one out of reach
    // on layer 3, {false, 3}. An equal rank replaces the earlier match, which is why texts are
    // considered before controls and the last one drawn wins.
    const std::pair rank{is_in_reach, own - layers.begin()};
    if (rank < best_rank) return;
    best = {rect, is_in_reach};
    best_rank = rank;
  };
  for (const auto& text : client.screen.texts())
    if (!wanted.id && is_called(text.text, wanted.name))
      consider(text.rect, client.screen.ctx().screen_rect(), text.layer.id);
  for (const WidgetNode& control : client.screen.widgets()) {
    const bool is_meant = wanted.id ? control.id == wanted.id : is_called(control.label, wanted.name);
    if (control.kind == WidgetNode::Label || is_part(control) || !is_meant) continue;
    if (const auto* record = state.before.find(control.id)) consider(control.rect, record->clip, control.layer);
  }
  return best;
}

void point_at(SignedIn& client, const Wanted& wanted) {
  constexpr int MOST_TURNS = 12;
  const Vec2 middle = client.screen.ctx().screen_rect().center();
  for (int turn = 0; turn < MOST_TURNS; ++turn) {
    const auto target = find_target(client, wanted);
    const Vec2 at = target ? target->rect.center() : middle - Vec2{0, 300};  // older messages are further up
    const bool is_there = target && target->is_in_reach;
    // While scrolling, the pointer stays at half height in the target's column, so that the wheel
    // meets the area around it. A target 200 below the middle gives a wheel of -200, which would
    // bring it to the middle; without a target, it is 300 upwards.
    client.screen.move(is_there ? at : Vec2{at.x, middle.y});
    client.frame();
    if (is_there) return;
    client.screen.wheel({0, middle.y - at.y});
    client.frame();
    client.screen.advance(1);
    // Scrolling may make the client ask for more, so the next turn searches only after the answers
    // are drawn.
    client.settle();
  }
  throw OutOfReach(fmt::format("nothing in reach is called \"{}\"", wanted.name));
}

void click(SignedIn& client, const Wanted& wanted, PointerButton button) {
  point_at(client, wanted);
  client.screen.press(button);
  // The press gets a frame of its own; the release takes effect in the frames of come_to_rest.
  client.frame();
  client.screen.release(button);
}

void press(SignedIn& client, std::string_view name) {
  const auto stroke = std::ranges::find(STROKES, name, &Stroke::name);
  if (stroke == std::end(STROKES)) throw std::runtime_error(fmt::format("{} has no line in STROKES", name));
  client.screen.key(stroke->key, stroke->modifiers);
}

void leave(SignedIn& client) {
  client.screen.hold_files({});
  client.screen.event(toolkit::event::PointerGone{});
  client.frame();
  client.screen.advance(1);  // a hover card stays a moment before it fades
}

void deliver_pictures(SignedIn& client) {
  for (const std::string& address : client.screen.image_requests()) client.screen.serve(address, {64, 64});
}

// Waits in real time for the result of another thread: on a busy machine, it may take longer than any number of frames.
void wait_for(SignedIn& client, const Wanted& wanted) {
  using namespace std::chrono_literals;
  const auto end = std::chrono::steady_clock::now() + 20s;
  // A match out of reach is enough here, since a later step scrolls to it.
  for (; !find_target(client, wanted); client.settle()) {
    if (std::chrono::steady_clock::now() > end) throw OutOfReach(fmt::format("\"{}\" never comes", wanted.name));
    std::this_thread::sleep_for(5ms);
  }
}

void take_step(SignedIn& client, std::string_view step) {
  // In a step of one word, find gives npos, and npos + 1 is 0, so rest is the whole step. A step
  // whose first word is no verb, such as "Edit Channel", gets to the last line and is clicked by
  // its full name.
  const std::string_view verb = step.substr(0, step.find(' ')), rest = step.substr(step.find(' ') + 1);
  if (verb == "right-click") return click(client, {rest}, PointerButton::Secondary);
  if (verb == "hover") return point_at(client, {rest});
  if (verb == "press") return press(client, rest);
  if (verb == "type") return client.screen.type(rest);
  if (verb == "hold") return client.screen.hold_files({{.name = std::string(rest)}});
  if (step == "leave") return leave(client);
  // Must come before the general await, which would look for a text called "pictures".
  if (step == "await pictures") return deliver_pictures(client);
  if (verb == "await") return wait_for(client, {rest});
  click(client, {step}, PointerButton::Primary);
}

void come_to_rest(SignedIn& client) {
  client.settle();
  client.screen.advance(1);  // animations end, and the next click isn't part of a double click
  client.settle();
}

}

bool is_called(std::string_view text, std::string_view name) {
  constexpr std::string_view MORE = "…";
  // "Edit…" matches "Edit Channel". Sizes are in bytes, and as MORE is cut off whole, no character
  // is split.
  return text == name || (name.ends_with(MORE) && text.starts_with(name.substr(0, name.size() - MORE.size())));
}

void walk(SignedIn& client, std::string_view way) {
  client.settle();
  // An empty way has no steps, so it only settles.
  for (const auto step : std::views::split(way, THEN)) {
    take_step(client, std::string_view(step));
    come_to_rest(client);
  }
}

void hover(SignedIn& client, const WidgetNode& control) {
  point_at(client, {control.label, control.id});
  come_to_rest(client);
}

void click(SignedIn& client, const WidgetNode& control) {
  click(client, {control.label, control.id}, PointerButton::Primary);
  come_to_rest(client);
}

bool has_met_double_ids(toolkit::Context& ctx) {
  return !state_of(ctx).ids_seen_double.empty();
}

}
