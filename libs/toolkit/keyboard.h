#pragma once

#include <optional>

#include "toolkit/fwd.h"
#include "toolkit/input.h"
#include "toolkit/memory.h"

// Which widget has the keyboard. Keys go to the widget with the focus, which must be in front: whatever opens above the
// panels sets a focus trap (a Window only while it was used last). If no text field has the focus, typed or pasted
// words go to one nearby: in a dialog by pass_on_words, on a page by take_words. The focus ring needs no call: the
// toolkit paints it around any clickable widget that has the focus.
namespace toolkit {

// Sets a focus trap. Call it before the layer's widgets, in every pass that shows the layer. Nothing below the layer
// can have the focus. Once the calls stop, the widget that had it or asked for it last gets it.
void trap_focus(Context&, LayerId);

bool is_focus_trapped_in(const Context&, LayerId);

// Whether a Window has the keyboard, because it was used last, and not the panels behind it.
bool is_window_in_use(const Context&);

// Like Tab or Shift+Tab, but within one layer. Call it after the layer's widgets.
void step_focus(Context&, LayerId, bool backwards);

// Like Tab, but to this widget, which is scrolled into view.
void move_focus(Context&, Id);

// Tab also stops at the buttons beside a form's fields. What is typed on one of them, or on whatever was clicked last,
// goes to the next field in sight, or to the last one if none follows. What is typed after a press beside the fields
// goes to the field used last. Call it before the layer's widgets.
void pass_on_words(Context&, LayerId);

// For a layer with many fields: only what is typed after a press outside all controls goes to the field used last.
void return_words(Context&, LayerId);

// A page's main text field gets what is typed on any button, or while nothing has the keyboard, and in that case also
// Backspace, arrows and the like. A `part` of the window may have a field of its own for its buttons. Call it before
// the field.
void take_words(Context&, Id field, const Rect& part = Rect::everything());

// Keeps what is typed for whatever has the keyboard next: the view behind or, after a refusal, the form again. Call it
// in every pass in which a form waits for its answer, before its fields; or in which nobody writes in a dialog, after
// them.
void hold_words(Context&);

// True if a text field has disappeared while the user was typing in it. The rest of their words is for nobody else: the
// missing field keeps the focus, and no other field takes it by itself, until a press, Tab, a shortcut or a return to
// the window.
bool keys_wait(const Context&);

// Enter and Escape count as the end of typing, since they close forms. Call this if the user may go on, as after
// sending a message.
void keep_writing(Context&);

// Call it if the text that the user is typing has changed by itself, or has moved to another field. Enter does nothing
// until the user has paused, and so has seen the change.
void hold_enter(Context&);

// When the widget with the focus disappears, the focus doesn't go back to whatever had it before.
void keep_focus_from_returning(Context&);

// These are about the widget that has the focus.
std::optional<LayerId> focused_layer(const Context&);
bool is_typing(const Context&);           // it is a text field
bool is_typing_password(const Context&);  // input methods must not get what is typed there

// Whether the event brings letters, also those that an input method is still composing.
bool writes_text(const Event&);

}
