#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "toolkit/input.h"

union SDL_Event;

namespace shellglue {

// Files or text that the user drags from another program and drops on the window. Only then is that program asked for
// them, and it may take its time.
class FileDrop {
 public:
  void let_go(double now);  // the drop; known only with X11. Elsewhere it is noticed when SDL reports the first item
  std::optional<uint64_t> take_new();  // the number of the Arrival for a new drop since the last call
  std::vector<toolkit::Event> take_arrivals(double now);

  void bring(std::string words);                 // call it before SDL reports that the drop is complete
  void translate(const SDL_Event&, double now);  // SDL's drop events

 private:
  void end(std::optional<toolkit::event::Paste>);

  std::optional<uint64_t> number_;  // none: nothing was dropped; 0: nothing waits for it any more
  std::optional<uint64_t> new_;
  double since_ = 0;
  toolkit::event::Paste content_;
  std::vector<toolkit::Event> arrivals_;
};

}
