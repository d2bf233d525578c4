#pragma once

#include "app/app.h"
#include "main/diagnostics/trim_rules.h"

namespace diagnostics {

// Gives free memory, and the pages of code that ran only once, back to the system. It needs no thread and no wake-up of
// its own: a frame comes every few seconds in any case.
class IdleMemory {
 public:
  void look(app::App&, toolkit::Context&);  // in every frame after the first picture

 private:
  Sample sample(app::App&, toolkit::Context&, int64_t now) const;
  void follow_slow_rules(const Sample&);

  int64_t last_input_ = 0, last_sample_ = 0, last_slow_look_ = 0;
  OutsideReadRule outside_read_;
  RestRule rest_;
  CallRule call_;
  IdleRule idle_;
  GrowthRule growth_;
};

}
