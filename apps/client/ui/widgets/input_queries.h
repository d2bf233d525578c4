#pragma once

#include <initializer_list>
#include <optional>
#include <span>

#include "toolkit/fwd.h"
#include "toolkit/input.h"
#include "toolkit/memory.h"

// Questions about a frame's input. For a single key use ctx.input().consume(Key::Escape) or key_pressed(Key::Enter):
// the first to consume a key has it.
namespace ui {

// A press outside of all these places, some of which may be missing. False while the pointer's position is unknown.
bool pressed_outside(const toolkit::InputState&, std::initializer_list<std::optional<toolkit::Rect>>);
bool pressed_outside(const toolkit::InputState&, std::span<const toolkit::Rect>);

bool pointer_busy(const toolkit::InputState&);  // a button is held or was just let go

// For lists that the user reorders by hand.
struct PointerDrag {
  std::optional<toolkit::Vec2> pos;
  bool held = false, released = false;
  bool cancelled = false;  // by Escape, which isn't consumed
};
PointerDrag pointer_drag(const toolkit::InputState&);

bool has_typing(const toolkit::InputState&);  // letters, or something pasted

// The key went down just now. A Backspace that is held must not go on to remove other things once the text is empty.
bool newly_pressed(const toolkit::InputState&, toolkit::Key);

// Enter sends. Shift+Enter isn't consumed, so the field begins a new line.
bool consume_plain_enter(toolkit::InputState&);

// Keys that the list beside a text field consumes before the field sees them.
struct ListKeys {
  int steps = 0;  // down minus up
  bool moved = false;
  bool enter = false, tab = false;
  bool escape = false;

  bool accepted() const { return tab || enter; }
};
ListKeys take_search_keys(toolkit::InputState&, bool has_highlight);    // without a highlight the field gets Enter
ListKeys take_completion_keys(toolkit::InputState&, bool with_escape);  // after a Tab the composer gets Enter

// Up and Down move the focus among the widgets of a menu or list. Call it after they were drawn. True: it moved.
bool walk_with_arrows(toolkit::Context&, toolkit::LayerId);

int take_page_steps(toolkit::InputState&);      // PageDown minus PageUp, consumed
int take_sideways_steps(toolkit::InputState&);  // Right minus Left, consumed

struct CopyCommand {
  bool copied = false, escaped = false;
};
CopyCommand take_copy_command(toolkit::InputState&);

bool window_is_active(const toolkit::InputState&);  // has the focus and can be seen

}
