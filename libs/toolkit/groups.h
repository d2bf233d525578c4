#pragma once

#include <string_view>

#include "toolkit/ui.h"
#include "toolkit/widget_details.h"

// Accessibility tree. For somebody who hears the window instead of seeing it: what belongs together, and what must be
// said.
namespace toolkit {

// While it lives, everything that is described in its layer stands in this list, row or part of the window:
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

// A part of the window that one can jump to.
class Landmark : public Group {
 public:
  Landmark(Ui& ui, std::string_view name) : Group(ui, WidgetNode::Group, name, ui.id(), WidgetDetails::Landmark) {}
};

// While it lives, what is drawn lies behind a cover, and nobody is told of it.
class Unseen {
 public:
  explicit Unseen(Ui&);
  Unseen(const Unseen&) = delete;
  ~Unseen();

 private:
  Ui& ui_;
  bool listed_widgets_, listed_texts_;
};

// The text before a control. The next one that is described in this part of the window is called so if its own label is
// the current choice; a button tells it after its name. A text field has a name of its own.
void name_next(Ui&, std::string_view caption, std::string_view hint = {});

// What is said in place of a described widget's name: an emoji, which speech knows in its own language.
void speak_as(const Context&, const Response&, std::string_view name);

// For what happens without anybody looking: a message that arrives, a call. Nothing while nobody listens.
void speak(Context&, std::string_view text);

// The row that a text field's arrow keys have chosen, while the field keeps the focus. Spoken when it changes.
void speak_choice(const Context&, const Response& row, std::string_view name);

// Of the whole layer; without a name it is called like its first text. A dialog's title is spoken when it opens, and
// when it becomes another, as with the steps of an assistant.
void name_layer(Ui&, WidgetDetails::Place, std::string_view name);

}
