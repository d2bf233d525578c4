#pragma once

#include <algorithm>
#include <deque>
#include <ranges>

#include "toolkit/held_keys.h"
#include "toolkit/widget_records.h"

namespace toolkit {

constexpr double SECONDS_TO_REACT = 0.2;   // a finger on its way down can't be stopped sooner
constexpr double SECONDS_TO_SEE = 0.3;     // to notice what is new in a picture
constexpr double SECONDS_TO_DECIDE = 0.8;  // for what must be seen before it is pressed

// The pointer has moved so far that a press isn't a click any more, and a resting pointer no longer rests.
bool has_strayed(Vec2 from, Vec2 to);

// A drawn picture, as far as it matters for the pointer.
struct Picture {
  PassRecord widgets;
  uint32_t popouts = 0;  // how many had opened until then
  double shown_at = 0;
  Vec2 hand{}, carried_by{};  // where the mouse rested, and how far from there widgets see the pointer
  HeldKeys::Place keys{};
};

// The last few pictures. A hand reacts to the picture of a moment ago, since it can't be stopped any more. But what
// appears soon after a movement or a turn of the wheel is expected.
class Sight {
 public:
  Picture& note(const PassRecord&, uint32_t popouts, double time);  // call it after each frame
  void picture_is_shown(double time);  // that frame; if it isn't called, frames count as shown at once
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
