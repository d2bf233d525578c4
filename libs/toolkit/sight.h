#pragma once

#include <algorithm>
#include <deque>
#include <ranges>

#include "toolkit/held_keys.h"
#include "toolkit/widget_records.h"

namespace toolkit {

constexpr double SECONDS_TO_REACT = 0.2;   // until then a finger that goes down can't be stopped
constexpr double SECONDS_TO_SEE = 0.3;     // what is new in a picture
constexpr double SECONDS_TO_DECIDE = 0.8;  // for what must be seen before it is pressed

// From there on a press is no click any more, and a pointer doesn't rest.
bool has_strayed(Vec2 from, Vec2 to);

// One that was drawn, as far as the pointer can meet it.
struct Picture {
  PassRecord widgets;
  uint32_t popouts = 0;  // that had opened until then
  double shown_at = 0;
  Vec2 hand{}, carried_by{};  // where the mouse rested, and from there the pointer, to the widgets
  HeldKeys::Place keys{};
};

// The last pictures. A hand means the one of a moment ago, as it can't be stopped any more. But what comes soon after a
// movement or a turn of the wheel is expected.
class Sight {
 public:
  Picture& note(const PassRecord&, uint32_t popouts, double time);  // after each frame
  void picture_is_shown(double time);  // of that frame; never told, it counts as shown at once
  void expect(double until) { expected_until_ = std::max(expected_until_, until); }

  const Picture& shown(double time) const;
  // The picture that was shown at that time, and all after it.
  std::ranges::subrange<std::deque<Picture>::const_iterator> since(double time) const;
  const Picture& meant(double time, double seconds_ago = SECONDS_TO_REACT) const;

 private:
  std::deque<Picture> pictures_;  // oldest first
  double expected_until_ = 0;
};

}
