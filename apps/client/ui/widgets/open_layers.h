#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "ui/widgets/names.h"

// Layer stack. The stack of open popouts, menus and dialogs. Only the one opened last hears Escape and closes on a
// press outside.
namespace ui::open_layers {

enum class Kind : uint8_t {
  Popout,  // or menu: what lies behind it is in use
  Dialog,  // what lies behind it can only be read
  Cover,   // settings, a viewer: nothing behind it can be read, either
};

// Called once a pass by everything that is open, before it draws itself in an area of this id. It has the keyboard
// then: what is typed reaches nothing behind it, and whoever had the focus gets it back.
struct Turn {
  Id id;
  bool is_front = false;
  bool is_settled = false;         // no longer the pass that opened it, nor the one after
  bool list_was_open = false;      // of a select box, which closes first
  bool makes_way = false;          // it hides the panels, and the user has gone on to something in them
  bool is_clicked_beside = false;  // by a notification or a call's card
  bool is_typed_in = false;        // something was typed in it since it opened
};
Turn enter(Context&, Id, Kind);

bool closed_by_escape(Context&, const Turn&);                               // takes the key; or it makes way
bool closed_by_press(Context&, const Turn&, std::span<const Rect> inside);  // outside all of these and what counts so
bool closed_by_click(Context&, const Turn&, const Response& backdrop);

// A press that closed something closes nothing else, nor does the click it becomes.
void take_press(Context&);

bool is_front(Context&, Id);
bool any(Context&);                        // also a Window in use, beside which one can still go elsewhere by keys
bool any_stays(Context&);                  // of the stack alone, without what the last Escape has closed
std::vector<Rect> popouts(Context&);       // where popouts, menus and lists of choices lie
std::optional<Id> front_window(Context&);  // takes files that are dropped, or refuses them; none: the chat does

// A press on what a popout draws beside itself, like a submenu, doesn't close the popout. Called from inside its body.
void count_as_inside(Ui&, const Rect&);

// What the body of a popout or dialog says about itself; the layer's id tells which one it is.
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

// The user has closed or sent that dialog. One that goes by itself counts as typed in when it opens again, since what
// was typed in it may come back.
void note_answered(Context&, Id);

// A dialog whose words would be lost with it says `note_words` in every pass; `holds_words` tells whether there is one.
void note_words(Context&);
bool holds_words(Context&);

// Black over everything that lies below.
Response paint_backdrop(Context&, Id, uint8_t alpha, bool takes_press = true);

}
