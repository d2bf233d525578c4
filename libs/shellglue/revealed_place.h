#pragma once

#include <optional>
#include <utility>

#include "toolkit/sight.h"

namespace shellglue {

// Where another program's window has just gone from over ours: a notification, a file dialog. The second half of the
// double click that closed it was meant for that window, too.
class RevealedPlace {
 public:
  void enter(toolkit::Vec2 at, double time) { entry_ = Entry{at, time}; }

  // A pointer that came by itself is told to have moved right where it entered.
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
