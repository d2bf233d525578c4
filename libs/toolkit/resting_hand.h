#pragma once

#include <array>
#include <optional>

#include "toolkit/fwd.h"
#include "toolkit/input.h"

namespace toolkit {

// From there on a press is no click any more, and a pointer doesn't rest.
bool has_strayed(Vec2 from, Vec2 to);

// Nobody can have meant what came under a resting pointer just now. So from one press of a button to the next, where
// the pointer doesn't stray, that place belongs to what lay on top then; anything else must have been seen for a
// moment.
class RestingHand {
 public:
  bool can_mean(Id on_top, PointerButton, double time) const;

  void press(PointerButton, Vec2 at, Id on_top);  // one that was meant
  void move(Vec2 to);
  void scroll();  // what comes now was sent for

  // After each frame. A popout that opened was the answer to a press, and the second half of a double click would close
  // it again.
  void look(FunctionRef<Id(Vec2)> on_top_at, bool popout_has_opened, double time);
  void picture_is_shown(double time);  // of that frame; never told, it counts as shown at once

 private:
  struct Rest {
    Vec2 at;
    Id meant, on_top;  // at the press, and in the last picture
    double changed_at = -1e9, opened_at = -1e9;
  };
  std::array<std::optional<Rest>, 5> rests_;  // by button
  double looked_at_ = 0;
};

}
