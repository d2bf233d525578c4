#pragma once

#include <vector>

#include "toolkit/types.h"

namespace toolkit {

struct ContextState;
struct WidgetRecord;

// Which widget the keyboard talks to.
class Focus {
 public:
  explicit Focus(ContextState& state) : state_(state) {}

  Id id() const { return id_; }
  void set(Id);

  // True during the pass in which the widget first hears of it, whenever it was decided.
  bool hears_gain(Id);
  bool hears_loss(Id);

  bool takes_activation(const WidgetRecord&);  // Space or Enter; uses the press up
  void press_at(Vec2);                         // outside the widget it ends the focus
  void end_pass(bool is_last_of_frame);        // Tab and Escape, unless somebody consumed them

 private:
  void move(bool backwards);
  bool may_move_to(const WidgetRecord&) const;

  ContextState& state_;
  Id id_;
  Id arrived_;                 // has not heard of it yet
  std::vector<Id> left_;       // likewise
  Id told_gain_;               // heard of it in this pass
  std::vector<Id> told_loss_;  // likewise
  int frames_missing_ = 0;
};

}
