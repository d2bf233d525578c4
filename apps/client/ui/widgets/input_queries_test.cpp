/*
 * Checks the input queries on InputStates made by hand, without a context or a window. Several
 * tests look at what is left in the events as well as at the answer, since a consumed key must be
 * gone and any other must still be there for the field.
 */
#include <doctest/doctest.h>

#include "ui/widgets/input_queries.h"

namespace {

using namespace toolkit;

// There is a gap between the two: a press at x 25 is outside the popup and inside the opener.
constexpr Rect POPUP = Rect::from_size({0, 0}, {10, 10}), OPENER = Rect::from_size({20, 0}, {10, 10});

InputState with_keys(std::initializer_list<Key> keys) {
  InputState input;
  for (const Key key : keys) input.events.push_back(event::KeyPress{.key = key, .pressed = true});
  return input;
}

InputState pressed_at(std::optional<Vec2> pos) {
  InputState input;
  // The event has to have some position, so a missing one becomes the zero vector there. Only
  // interact_pos tells that it is unknown.
  input.pointer.events = {{.kind = PointerEvent::Pressed, .pos = pos.value_or(Vec2{})}};
  input.pointer.interact_pos = pos;
  return input;
}

}

TEST_CASE("input: a press closes what it lies outside of") {
  struct Case {
    std::optional<Vec2> pos;
    bool popup, both;
  };
  // A press at {10, 10}, right on the popup's corner, still counts as inside.
  const Case cases[] = {
      {Vec2{10, 10}, false, false}, {Vec2{25, 5}, true, false}, {Vec2{50, 50}, true, true}, {{}, false, false}};
  for (const auto& [pos, popup, both] : cases) {
    const InputState input = pressed_at(pos);
    CHECK(ui::pressed_outside(input, {POPUP}) == popup);
    CHECK(ui::pressed_outside(input, {POPUP, OPENER}) == both);
    CHECK(ui::pressed_outside(input, {POPUP, std::nullopt}) == popup);
    CHECK(ui::pressed_outside(input, std::span<const Rect>()) == pos.has_value());
  }
}

TEST_CASE("input: Shift+Enter is no plain Enter, even when Shift is up again before the frame") {
  InputState input;
  // Shift is recorded in the press alone. input.modifiers keeps its default, as if Shift were
  // already up.
  input.events.push_back(event::KeyPress{.key = Key::Enter, .pressed = true, .modifiers = {.shift = true}});
  CHECK_FALSE(ui::consume_plain_enter(input));
  CHECK(input.key_pressed(Key::Enter));
}

TEST_CASE("input: a list beside a field takes its keys and leaves the rest") {
  InputState input = with_keys({Key::ArrowDown, Key::ArrowUp, Key::Tab, Key::Enter, Key::Escape});
  const auto keys = ui::take_completion_keys(input, false);
  CHECK(keys.steps == 0);
  CHECK(keys.moved);
  CHECK(keys.accepted());
  CHECK_FALSE(keys.escape);
  CHECK(input.key_pressed(Key::Enter));
  CHECK(input.key_pressed(Key::Escape));

  // This is the Enter that the Tab above left in place. The first call must leave it again, or the
  // second would find none.
  CHECK_FALSE(ui::take_search_keys(input, false).enter);
  CHECK(ui::take_search_keys(input, true).enter);
}

TEST_CASE("input: Enter sends unless Shift is held") {
  InputState input = with_keys({Key::Enter});
  input.modifiers.shift = true;
  CHECK_FALSE(ui::consume_plain_enter(input));
  input.modifiers.shift = false;
  CHECK(ui::consume_plain_enter(input));
  // The Enter was consumed by the call before, so it can't send twice.
  CHECK_FALSE(ui::consume_plain_enter(input));
}

TEST_CASE("input: page keys are counted against each other") {
  InputState input = with_keys({Key::PageUp, Key::PageUp, Key::PageDown, Key::PageUp});
  // One PageDown minus three PageUp.
  CHECK(ui::take_page_steps(input) == -2);
  CHECK(input.events.empty());
}
