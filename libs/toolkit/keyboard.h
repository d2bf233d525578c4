#pragma once

#include <optional>

#include "toolkit/fwd.h"
#include "toolkit/input.h"
#include "toolkit/memory.h"

// What has the keyboard. Keys go to the widget that has the focus, and only what lies in front can have it: whatever
// opens above the panels sets a trap, a Window while it was used last. Words that are typed or pasted where nobody
// writes go to a text field beside it: in a dialog by pass_on_words, on a page by take_words. The focus ring needs no
// call: the toolkit paints it around any clickable widget that has the focus.
namespace toolkit {

// A focus trap, set before the layer's widgets in every pass in which it is shown. Nothing below the layer can have the
// focus; whoever had it or asked for it last gets it when the calls end.
void trap_focus(Context&, LayerId);

bool is_focus_trapped_in(const Context&, LayerId);

// A Window has the keyboard, since it was used last, and not the panels behind it.
bool is_window_in_use(const Context&);

// Like Tab or Shift+Tab, but within one layer. Called after the layer's widgets.
void step_focus(Context&, LayerId, bool backwards);

// Like Tab, but to this widget, which is scrolled into view.
void move_focus(Context&, Id);

// Who walks through a form with Tab comes to the buttons beside its fields, too. What is typed on one of them, or on
// what was clicked last, goes to the next field in sight, or after the last one to that; what is typed after a press
// beside the fields, to the one used last. Called before the layer's widgets.
void pass_on_words(Context&, LayerId);

// For a layer with many fields: only what is typed after a press on no control goes on in the field used last.
void return_words(Context&, LayerId);

// A page has a main text field: it takes what is typed on any button, or while nothing has the keyboard, and then also
// Backspace, arrows and the like. A `part` of the window may have one for its buttons. Called before the field.
void take_words(Context&, Id field, const Rect& part = Rect::everything());

// In every pass in which a form waits for its answer, before its fields, or in which nobody writes in a dialog, after
// them. What is typed meanwhile is for whatever has the keyboard then: the view behind, or the form again, if it was
// refused.
void hold_words(Context&);

// A text field has gone while its user was writing there, and the rest of their words is for nobody else: until a
// press, Tab, a shortcut or the way back to the window, it keeps the focus, and no other field takes it by itself.
bool keys_wait(const Context&);

// Enter and Escape end the writing, since they close forms. But who has sent a message may be about to write the next.
void keep_writing(Context&);

// The text that its user is writing has changed by itself, or stands in another field. Enter does nothing until they
// have paused, and so have seen that.
void hold_enter(Context&);

// When what has the focus goes, nobody gets it back who had it before.
void keep_focus_from_returning(Context&);

// Of the widget that has the focus.
std::optional<LayerId> focused_layer(const Context&);
bool is_typing(const Context&);           // it is a text field
bool is_typing_password(const Context&);  // what is typed there is no input method's business

// Letters, also those that an input method is still composing.
bool writes_text(const Event&);

}
