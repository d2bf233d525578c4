#pragma once

#include <optional>
#include <utility>

#include "toolkit/sight.h"

namespace shellglue {

// The place where another program's window, such as a notification or a file dialog, has just disappeared from above
// ours. The second half of the double click that closed it was meant for that window, too.
class RevealedPlace {
 public:
  void enter(toolkit::Vec2 at, double time) { entry_ = Entry{at, time}; }

  // If the user moved the pointer into the window, the first movement is reported at the very place where it entered.
  void move(toolkit::Vec2 to) {
    if (!entry_) return;
    const bool came_by_itself = !std::exchange(entry_->has_moved, true) && to == entry_->at;
    if (came_by_itself || toolkit::has_strayed(entry_->at, to)) entry_.reset();
  }

  bool is_new(double time) const { return entry_ && time - entry_->since < toolkit::SECONDS_TO_SEE; }

 private:
  struct Entry {
    toolkit::Vec2 at;
    double since;
    bool has_moved = false;
  };
  std::optional<Entry> entry_;
};

}
