#pragma once

#include <array>
#include <optional>

#include "toolkit/fwd.h"
#include "toolkit/input.h"

namespace toolkit {

constexpr double SECONDS_TO_SEE = 0.3;    // what is new in a picture
constexpr double SECONDS_TO_REACT = 0.2;  // until then a finger that goes down can't be stopped

// From there on a press is no click any more, and a pointer doesn't rest.
bool has_strayed(Vec2 from, Vec2 to);

// What a press would be for. Names tell controls apart whose ids only count them, but may also tell a time.
struct OnTop {
  Id control, named;
  bool operator==(const OnTop&) const = default;
};

// Nobody can have meant what came under a resting pointer just now. So from one press of a button to the next, where
// the pointer doesn't stray, that place belongs to what lay on top then; anything else must have been seen for a
// moment. The clicks of a double or triple one mean the same.
class RestingHand {
 public:
  // A press; false: nobody has meant it. What lay there may have carried the hand along.
  bool takes(const OnTop&, PointerButton, bool is_carried, double time);
  bool has_settled(double time) const;  // what changes now is no answer to it, and what lies there was seen

  void press(PointerButton, Vec2 at, const OnTop&, double time);  // one that was meant
  void move(Vec2 to, double time);
  void scroll(double time);     // what comes now was sent for
  void come_back(double time);  // from where something had carried it: what it meets there shows by hovering

  // After each frame. A popout that opened was the answer to a press, and the second half of a double click would close
  // it again.
  void look(FunctionRef<OnTop(Vec2)> on_top_at, bool popout_has_opened, double time);
  void picture_is_shown(double time);  // of that frame; never told, it counts as shown at once

 private:
  static constexpr double NEVER = -1e9;

  // Since a press.
  struct Rest {
    Vec2 at;
    OnTop meant, on_top;  // at the press, and in the last picture
    double pressed_at = 0;
    int presses = 1;
    double changed_at = NEVER, opened_at = NEVER;
  };

  // Since the last movement, without a press.
  struct Wait {
    Vec2 at;
    double since = 0;
    int looks = 0;
    Id control{};  // on top in the last picture
    double changed_at = NEVER;
  };

  bool has_pressed_here() const;

  std::array<std::optional<Rest>, 5> rests_;  // by button
  Wait wait_;
  double scrolled_at_ = NEVER;
  double looked_at_ = 0;
};

}
