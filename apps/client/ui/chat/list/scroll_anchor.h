#pragma once

#include <optional>

#include "app/app.h"
#include "app/messages/chat_orders.h"
#include "store/history_state.h"
#include "ui/chat/list/row_heights.h"

namespace ui::chat {

// What stays in place in the view while rows above it come, go or change their height: the end of the list, or one
// message.
class ScrollAnchor {
 public:
  bool at_end() const { return !message_; }
  std::optional<Snowflake> message() const { return message_; }

  void hold_end() { message_.reset(); }
  void hold(Snowflake message, float offset) {
    message_ = message;
    offset_ = offset;
  }
  void hold(const RowHeights&, float view_top, float view_height);  // what is being read; `view_top` as in view_top()

  // The view's top, measured from the top of the first row.
  float view_top(const RowHeights&) const;
  size_t row(const RowHeights&) const;
  app::Anchor place() const { return {message_.value_or(Snowflake{}), offset_}; }

 private:
  std::optional<Snowflake> message_;  // none: the end
  float offset_ = 0;                  // from the top of that message's row down to the view's top
};

// The message that the user jumped to. It is in the middle of the view, and highlighted for a moment.
struct Highlight {
  std::optional<Snowflake> message;
  double since = 0;

  float strength(double now) const;  // 1 to 0
};

// The open channel's list.
struct ListPlace {
  ScrollAnchor anchor;
  Highlight highlight;
  std::optional<Snowflake> to_focus;   // the message that the user jumped to by key or screen reader
  std::optional<app::Anchor> restore;  // a place to go back to, once its message is loaded
  float top = 0, end = 0;              // the view's top and its largest value, when last drawn
  float scroll_by = 0;                 // how far keys have asked to scroll
  double scrolled_at = -1;             // InputState::time
  static constexpr auto lives = app::Lives::Channel;
};

// Does what other parts of the program asked of the list: jump to a message, or go back to where the user was reading.
void follow_orders(App&, Snowflake channel, const store::HistoryState&, const RowHeights&, float view_height);

// Remembers the list's place for the next visit to the channel. A list at its end needs no place, since it opens at the
// newest message.
void remember_place(App&, Snowflake channel, const store::HistoryState&, const ScrollAnchor&);

}
