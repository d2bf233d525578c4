#pragma once

#include <cstddef>
#include <string_view>

#include "toolkit/groups.h"
#include "toolkit/widget_records.h"

namespace toolkit {

// Roving focus. A list that is one stop of Tab: Tab comes to one row, goes on to the buttons in it, and then leaves the
// list. Up, Down, Home, End, Page Up and Page Down go from row to row, in sight or not. As long as this exists,
// everything in its layer that can have the focus is a row, or belongs to the row in which it lies.
class Rows : public Group {
 public:
  struct List {
    Id id;
    std::string_view name;
    Id current{};             // the row of what is open, to which Tab comes first
    size_t length = 0;        // if rows are loaded only when they are reached; 0: they are counted
    bool is_history = false;  // Tab goes to the last row in sight, and the number of rows is unknown
  };
  Rows(Ui&, const List&);
  ~Rows();

  // Whether this row needn't be drawn, since it is out of sight and doesn't have the keyboard. A long list calls this
  // once for each row, from the first to the last, so that the rows are counted, too.
  bool leaves_out(Id row, const Rect& place);
  bool asks_for_all() const;  // false: it leaves out all rows that are out of sight, and nobody needs them counted

  // All widgets from now on belong to this row, however high it becomes.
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

// Whether the row or one of its buttons has the focus. Then it also shows what it otherwise shows only under the
// pointer.
bool holds_focus(const Context&, Id row);

}
