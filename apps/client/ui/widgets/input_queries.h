#pragma once

#include <initializer_list>
#include <optional>
#include <span>

#include "toolkit/fwd.h"
#include "toolkit/input.h"
#include "toolkit/memory.h"

// What screens ask of a frame's input. For one key take ctx.input().consume(Key::Escape) or key_pressed(Key::Enter):
// whoever consumes first has it.
namespace ui {

// A press outside of all these places, of which some may be absent. False while nobody knows where the pointer is.
bool pressed_outside(const toolkit::InputState&, std::initializer_list<std::optional<toolkit::Rect>>);
bool pressed_outside(const toolkit::InputState&, std::span<const toolkit::Rect>);

bool pointer_busy(const toolkit::InputState&);  // a button is held or was just let go

// For lists that the user reorders by hand.
struct PointerDrag {
  std::optional<toolkit::Vec2> pos;
  bool held = false, released = false;
  bool cancelled = false;  // by Escape, which stays for others
};
PointerDrag pointer_drag(const toolkit::InputState&);

bool has_typing(const toolkit::InputState&);  // letters, or something pasted

// The key went down just now: a held Backspace that has emptied a text takes nothing else.
bool newly_pressed(const toolkit::InputState&, toolkit::Key);

// Enter sends; with Shift it stays in the events for a new line.
bool consume_plain_enter(toolkit::InputState&);

// Consumed by the list beside a text field, before the field sees them.
struct ListKeys {
  int steps = 0;  // down minus up
  bool moved = false;
  bool enter = false, tab = false;
  bool escape = false;

  bool accepted() const { return tab || enter; }
};
ListKeys take_search_keys(toolkit::InputState&, bool has_highlight);    // without a highlight Enter is the field's
ListKeys take_completion_keys(toolkit::InputState&, bool with_escape);  // after a Tab, Enter is the composer's

// Up and Down move the focus among the widgets of a menu or list. Called after they were drawn; true: it moved.
bool walk_with_arrows(toolkit::Context&, toolkit::LayerId);

int take_page_steps(toolkit::InputState&);      // PageDown minus PageUp, consumed
int take_sideways_steps(toolkit::InputState&);  // Right minus Left, consumed

struct CopyCommand {
  bool copied = false, escaped = false;
};
CopyCommand take_copy_command(toolkit::InputState&);

bool window_is_active(const toolkit::InputState&);  // has the focus and can be seen

}
