#pragma once

#include "toolkit/resting_hand.h"

namespace toolkit {

struct PassRecord;

// What moves away by itself takes a resting pointer along for as long as a finger can't have reacted. To the widgets it
// is as if the mouse had moved, too: in a busy channel a click means the message that lay there, which is also the one
// that shows as hovered, and not the next one or nobody.
class CarriedHand {
 public:
  // Where the pointer is to the widgets of the last picture, and of the one before it.
  Vec2 place(Vec2 pointer) const { return pointer + (has_strayed(from_, pointer) ? Vec2{} : by_); }
  Vec2 place_before(Vec2 pointer) const { return pointer + (has_strayed(from_before_, pointer) ? Vec2{} : by_before_); }
  bool is_away() const { return by_ != Vec2{}; }

  void begin_frame() {
    by_before_ = by_;
    from_before_ = from_;
  }
  void move(Vec2 pointer) {
    if (has_strayed(from_, pointer)) let_go();
  }
  void let_go() { by_ = {}, under_ = {}; }

  // After each frame. A button that is held takes the hand along until it comes up.
  void look(PassRecord&, Vec2 pointer, bool is_held, bool may_leave, double time);
  void picture_is_shown(double time);
  double seconds_left(double time) const { return since_ + SECONDS_TO_REACT - time; }

 private:
  Id under_;  // the pointer in the last picture, and where that began
  Vec2 under_at_;
  Vec2 from_, by_, from_before_, by_before_;
  double since_ = 0, looked_at_ = 0;
};

}
