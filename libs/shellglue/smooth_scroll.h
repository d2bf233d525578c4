#pragma once

#include <deque>
#include <map>
#include <optional>
#include <vector>

#include "toolkit/types.h"

union SDL_Event;

namespace shellglue {

// Wheels and touchpads tell X11 how far they really turned; SDL makes whole notches of it. This reads the first out of
// SDL's system events and says which of SDL's wheel events only repeat it.
class SmoothScroll {
 public:
  SmoothScroll();
  ~SmoothScroll();
  SmoothScroll(const SmoothScroll&) = delete;
  SmoothScroll& operator=(const SmoothScroll&) = delete;

  // Sees every system event in order. Returns how far a wheel turned, in notches to the right and up.
  std::optional<toolkit::Vec2> translate(const SDL_Event&);
  bool repeats_last() const { return is_made_up_; }  // asked at SDL's wheel event

 private:
  struct Axis {
    int valuator = 0;
    bool horizontal = false;
    double notch = 1;
  };
  // What the next generic event is about. The server makes up presses of wheel buttons for programs that know no more.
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
