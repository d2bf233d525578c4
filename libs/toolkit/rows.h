#pragma once

#include <cstddef>
#include <string_view>

#include "toolkit/groups.h"
#include "toolkit/widget_records.h"

namespace toolkit {

// Roving focus. A list that is one stop of Tab: Tab comes to one row, goes on to the buttons in it, and then leaves the
// list. Up, Down, Home, End, Page Up and Page Down go from row to row, in sight or not. While it lives, whatever can
// have the focus in its layer is a row, and what lies inside a row belongs to that.
class Rows : public Group {
 public:
  struct List {
    Id id;
    std::string_view name;
    Id current{};             // the row of what is open, to which Tab comes first
    size_t length = 0;        // where more rows come when one gets there; else they are counted
    bool is_history = false;  // Tab comes to the last row in sight, and nobody knows how many there are
  };
  Rows(Ui&, const List&);
  ~Rows();

  // Whether this row need not be drawn, since it is out of sight and the keyboard isn't in it. A long list asks once
  // for each row, from the first to the last: so they are counted, too.
  bool leaves_out(Id row, const Rect& place);
  bool asks_for_all() const;  // else it would leave out all that is out of sight, and nobody counts

  // What is made from now on lies in this row, however high it becomes.
  void begin_row(Id);

 private:
  friend struct ContextState;
  void start(Id row, const Rect& room);
  void take(WidgetRecord&);

  Ui& ui_;
  const ListRecord list_;
  Rows* const outer_;
  Id row_;  // the last one
  Rect room_ = Rect::nothing();
  size_t count_ = 0;
  const size_t length_;
};

// The row has the focus, or one of its buttons. What a row shows only under the pointer is there for the keyboard, too.
bool holds_focus(const Context&, Id row);

}
