#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "toolkit/input.h"

union SDL_Event;

namespace shellglue {

// Files or words that the user drags from another program and lets go over the window. Only then is that program asked
// for them, and it may take its time.
class FileDrop {
 public:
  void let_go(double now);             // known only with X11: elsewhere it is when SDL brings the first
  std::optional<uint64_t> take_new();  // the number of an Arrival: something was let go since the last call
  std::vector<toolkit::Event> take_arrivals(double now);

  void bring(std::string words);                 // before SDL tells that all is there
  void translate(const SDL_Event&, double now);  // SDL's drop events

 private:
  void end(std::optional<toolkit::event::Paste>);

  std::optional<uint64_t> number_;  // none: nothing was let go; 0: nobody waits for it any more
  std::optional<uint64_t> new_;
  double since_ = 0;
  toolkit::event::Paste content_;
  std::vector<toolkit::Event> arrivals_;
};

}
