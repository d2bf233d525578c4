#pragma once

#include <deque>
#include <map>
#include <optional>
#include <vector>

#include "toolkit/types.h"

union SDL_Event;

namespace shellglue {

// Wheels and touchpads report to X11 how far they really turned, but SDL rounds that to whole notches. This class reads
// the exact distance from SDL's system events, and knows which of SDL's wheel events only repeat it.
class SmoothScroll {
 public:
  SmoothScroll();
  ~SmoothScroll();
  SmoothScroll(const SmoothScroll&) = delete;
  SmoothScroll& operator=(const SmoothScroll&) = delete;

  // Call it for every system event, in order. Returns how far a wheel turned, in notches to the right and up.
  std::optional<toolkit::Vec2> translate(const SDL_Event&);
  bool repeats_last() const { return is_made_up_; }  // call it at SDL's wheel event

 private:
  struct Axis {
    int valuator = 0;
    bool horizontal = false;
    double notch = 1;
  };
  // What the next generic event is about. For programs that only know wheel buttons, the server also makes up presses
  // of those.
  struct Told {
    std::optional<toolkit::Vec2> notches{};
    std::optional<bool> made_up_press{};
  };

  static int watch(void* self, SDL_Event*);
  std::optional<toolkit::Vec2> turned(const void* raw_event, void* display);
  const std::vector<Axis>& axes_of(int device, void* display);

  std::map<int, std::vector<Axis>> axes_;
  std::deque<Told> waiting_;  // one for each generic event that SDL still has in its queue
  bool is_made_up_ = false;
};

}
