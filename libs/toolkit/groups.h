#pragma once

#include <string_view>

#include "toolkit/ui.h"
#include "toolkit/widget_details.h"

// Accessibility tree. Tells screen readers what belongs together, and what they should say.
namespace toolkit {

// As long as this exists, everything that is described in its layer belongs to this list, row or part of the window:
//   const Group list(ui, WidgetNode::List, i18n::translate("Members"));
class Group {
 public:
  Group(Ui& ui, WidgetNode::Kind kind, std::string_view name) : Group(ui, kind, name, ui.id()) {}
  Group(Ui&, WidgetNode::Kind, std::string_view name, Id, WidgetDetails::Place = WidgetDetails::Plain);
  Group(const Group&) = delete;
  ~Group();

 private:
  Ui& ui_;
  LayerId outer_layer_;
  Id outer_;
  size_t node_ = 0;  // its place in the list
};

// A part of the window to which screen readers can jump.
class Landmark : public Group {
 public:
  Landmark(Ui& ui, std::string_view name) : Group(ui, WidgetNode::Group, name, ui.id(), WidgetDetails::Landmark) {}
};

// As long as this exists, everything that is drawn is hidden from screen readers, since something covers it.
class Unseen {
 public:
  explicit Unseen(Ui&);
  Unseen(const Unseen&) = delete;
  ~Unseen();

 private:
  Ui& ui_;
  bool listed_widgets_, listed_texts_;
};

// The caption of the next control that is described in this part of the window. It becomes the control's name if its
// own label is only the current choice; a button is read with the caption after its name. A text field has a name of
// its own.
void name_next(Ui&, std::string_view caption, std::string_view hint = {});

// Sets what is said instead of a described widget's name: an emoji, for which speech programs know the word in the
// user's language.
void speak_as(const Context&, const Response&, std::string_view name);

// Announces something that happens by itself, such as a new message or a call. Does nothing while no screen reader
// listens.
void speak(Context&, std::string_view text);

// Announces the row that the user has chosen with a text field's arrow keys, while the field keeps the focus. Call it
// in every pass; it speaks when the row changes.
void speak_choice(const Context&, const Response& row, std::string_view name);

// Names the whole layer; without a name, it gets that of its first text. A dialog's title is spoken when the dialog
// opens and when the title changes, as between the steps of an assistant.
void name_layer(Ui&, WidgetDetails::Place, std::string_view name);

}
