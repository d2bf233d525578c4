/*
 * Answers questions about one frame's input. Functions that take the InputState as const only look
 * at it, while the others remove events that they act on, so that nobody who asks later in the
 * frame acts on them again. This makes the order of calls matter, both between callers and within
 * the functions that take several keys.
 */
#include "ui/widgets/input_queries.h"

#include <algorithm>
#include <cmath>

#include "toolkit/context.h"
#include "toolkit/keyboard.h"

namespace ui {

using namespace toolkit;

namespace {

// An unknown position is never outside. A missing rect contains nothing, so it is passed over, and
// with no rects at all every known position is outside.
bool outside(const std::optional<Vec2>& pos, const auto& rects) {
  return pos &&
         std::ranges::none_of(rects, [&](const std::optional<Rect>& rect) { return rect && rect->contains(*pos); });
}

// One Down and one Up in the same frame give steps 0 but moved true, so the caller can tell that
// keys were used although the place stays the same.
void take_arrows(InputState& input, ListKeys& keys) {
  const int down = input.consume(Key::ArrowDown), up = input.consume(Key::ArrowUp);
  keys.steps = down - up;
  keys.moved = down || up;
}

}

bool pressed_outside(const InputState& input, std::initializer_list<std::optional<Rect>> rects) {
  return input.pointer.any_pressed() && outside(input.pointer.interact_pos, rects);
}

bool pressed_outside(const InputState& input, std::span<const Rect> rects) {
  return input.pointer.any_pressed() && outside(input.pointer.interact_pos, rects);
}

bool pointer_busy(const InputState& input) {
  return input.pointer.any_down() || input.pointer.any_released();
}

PointerDrag pointer_drag(const InputState& input) {
  return {
      .pos = input.pointer.interact_pos,
      .held = input.pointer.down[int(PointerButton::Primary)],
      .released = input.pointer.any_released(),
      .cancelled = input.key_pressed(Key::Escape),
  };
}

bool has_typing(const InputState& input) {
  return std::ranges::any_of(input.events, [](const Event& event) {
    return writes_text(event) || std::holds_alternative<event::Paste>(event);
  });
}

bool newly_pressed(const InputState& input, Key key) {
  return std::ranges::any_of(input.events, [key](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    return press && press->pressed && press->key == key && !press->repeat;
  });
}

// Removes all plain Enters of the frame at once and returns true if there was at least one.
// Ctrl+Enter stays in the events, as Shift+Enter does.
bool consume_plain_enter(InputState& input) {
  if (input.modifiers.shift) return false;
  // In a late frame Shift may already be up again, but the key press records that it was held.
  return std::erase_if(input.events, [](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    return press && press->pressed && press->key == Key::Enter && !press->modifiers.shift && !press->modifiers.ctrl;
  });
}

ListKeys take_search_keys(InputState& input, bool has_highlight) {
  ListKeys keys;
  take_arrows(input, keys);
  // The order of the operands matters: consume must not run without a highlight, or the field
  // would lose its Enter.
  keys.enter = has_highlight && input.consume(Key::Enter);
  keys.tab = !input.modifiers.shift && input.consume(Key::Tab);
  return keys;
}

ListKeys take_completion_keys(InputState& input, bool with_escape) {
  ListKeys keys;
  take_arrows(input, keys);
  keys.tab = !input.modifiers.shift && input.consume(Key::Tab);
  // After a Tab this stops before consume, so an Enter of the same frame stays in the events.
  keys.enter = !keys.tab && input.consume(Key::Enter);
  keys.escape = with_escape && input.consume(Key::Escape);
  return keys;
}

bool walk_with_arrows(Context& ctx, LayerId layer) {
  const int down = ctx.input().count_and_consume(Key::ArrowDown), up = ctx.input().count_and_consume(Key::ArrowUp);
  // Opposite presses cancel out first: three Down and one Up make two steps down.
  for (int step = 0; step < std::abs(down - up); ++step) step_focus(ctx, layer, up > down);
  return down != up;
}

int take_page_steps(InputState& input) {
  const int down = input.count_and_consume(Key::PageDown);
  return down - input.count_and_consume(Key::PageUp);
}

int take_sideways_steps(InputState& input) {
  const int right = input.count_and_consume(Key::ArrowRight);
  return right - input.count_and_consume(Key::ArrowLeft);
}

CopyCommand take_copy_command(InputState& input) {
  // The copy events are removed, but Escape is only looked at, so others can still act on it.
  return {.copied = input.remove_events<event::Copy>() > 0, .escaped = input.key_pressed(Key::Escape)};
}

bool window_is_active(const InputState& input) {
  // Only a definite true counts as minimized.
  return input.focused && input.window.minimized != true;
}

}
