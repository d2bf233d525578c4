#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "ui/widgets/names.h"

// The stack of open popouts, menus and dialogs. Only the one opened last gets Escape and closes on a press outside.
namespace ui::open_layers {

enum class Kind : uint8_t {
  Popout,  // or menu: what is behind it can still be used
  Dialog,  // what is behind it can only be read
  Cover,   // settings, a viewer: what is behind it can't even be read
};

// Every open layer calls this once a pass, before it draws itself in an area of this id. The layer then has the
// keyboard, so nothing behind it gets what is typed. When it closes, the focus goes back to where it was.
struct Turn {
  Id id;
  bool is_front = false;
  bool is_settled = false;         // no longer the pass that opened it, nor the one after
  bool list_was_open = false;      // a select box's list, which closes first
  bool makes_way = false;          // it covers the panels, and the user has turned to something in them
  bool is_clicked_beside = false;  // the user clicked a notification or a call's card
  bool is_typed_in = false;        // something was typed in it since it opened
};
Turn enter(Context&, Id, Kind);

bool closed_by_escape(Context&, const Turn&);  // consumes the key; also true if the layer makes way
bool closed_by_press(Context&, const Turn&, std::span<const Rect> inside);  // outside these and any submenu
bool closed_by_click(Context&, const Turn&, const Response& backdrop);

// Call this when a press has closed something, so that neither the press nor its click closes anything else.
void take_press(Context&);

bool is_front(Context&, Id);
bool any(Context&);                        // also true while a toolkit::Window has the keyboard
bool any_stays(Context&);                  // whether a layer remains open after the last Escape
std::vector<Rect> popouts(Context&);       // the rectangles of popouts, menus and lists of choices
std::optional<Id> front_window(Context&);  // takes dropped files, or refuses them; none: the chat takes them

// A press on something that a popout draws beside itself, such as a submenu, doesn't close the popout. Called from
// inside its body.
void count_as_inside(Ui&, const Rect&);

// The body of a popout or dialog calls `say` to answer, and the code that shows the layer reads the answer with
// `heard`.
template <class Answer> struct Said {
  Answer answer;
  uint64_t pass = 0;
};
template <class Answer> void say(Ui& ui, Answer answer) {
  ui.data().set(ui.layer().id, Said<Answer>{answer, ui.ctx().frame_nr()});
}
template <class Answer> std::optional<Answer> heard(Context& ctx, Id id) {
  const auto said = ctx.data().take<Said<Answer>>(id);
  return said && said->pass == ctx.frame_nr() ? std::optional(said->answer) : std::nullopt;
}

// Call this when the user has closed or sent the dialog. One that disappears by itself counts as typed in when it opens
// again, since what was typed in it may come back.
void note_answered(Context&, Id);

// A dialog that loses what was typed when it closes calls `note_words` in every pass. `holds_words`: there is such a
// dialog.
void note_words(Context&);
bool holds_words(Context&);

// Black over everything below.
Response paint_backdrop(Context&, Id, uint8_t alpha, bool takes_press = true);

}
