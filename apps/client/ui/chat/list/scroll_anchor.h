#pragma once

#include <optional>

#include "app/app.h"
#include "app/messages/chat_orders.h"
#include "store/history_state.h"
#include "ui/chat/list/row_heights.h"

namespace ui::chat {

// What the view holds on to while rows come, go and change their heights above it: its end, or one message.
class ScrollAnchor {
 public:
  bool at_end() const { return !message_; }
  std::optional<Snowflake> message() const { return message_; }

  void hold_end() { message_.reset(); }
  void hold(Snowflake message, float offset) {
    message_ = message;
    offset_ = offset;
  }
  void hold(const RowHeights&, float view_top, float view_height);  // what is read; counted as in view_top()

  // Where the view's top lies, counted from the first row's top.
  float view_top(const RowHeights&) const;
  size_t row(const RowHeights&) const;
  app::Anchor place() const { return {message_.value_or(Snowflake{}), offset_}; }

 private:
  std::optional<Snowflake> message_;  // none: the end
  float offset_ = 0;                  // from that row's top down to the view's
};

// A message one jumped to: it lies in the middle and is lit up for a moment.
struct Highlight {
  std::optional<Snowflake> message;
  double since = 0;

  float strength(double now) const;  // 1 to 0
};

// The open channel's list.
struct ListPlace {
  ScrollAnchor anchor;
  Highlight highlight;
  std::optional<Snowflake> to_focus;   // jumped to by key or screen reader
  std::optional<app::Anchor> restore;  // waits until its message is loaded
  float top = 0, end = 0;              // of the view, when last drawn
  float scroll_by = 0;                 // asked for by keys
  double scrolled_at = -1;             // InputState::time
  static constexpr auto lives = app::Lives::Channel;
};

// Does what others asked of the list: a jump, the way back to where one read.
void follow_orders(App&, Snowflake channel, const store::HistoryState&, const RowHeights&, float view_height);

// Keeps the list's place for the next visit to the channel. A list at its end needs none: it opens at the newest
// message.
void remember_place(App&, Snowflake channel, const store::HistoryState&, const ScrollAnchor&);

}
