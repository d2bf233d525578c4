#include "shellglue/server_clock.h"

#include <algorithm>

namespace shellglue {

double ServerClock::time_of(uint32_t stamp, double now) {
  constexpr double MOST_DRIFT = 1e-3;  // between two computers' clocks, in seconds per second
  // The stamps may start from 0 again while the mouse isn't used. So our clock says roughly how much time has passed.
  const auto here = int64_t((now - heard_at_) * 1000);
  const int64_t passed = here + int32_t(stamp - last_stamp_.value_or(stamp) - uint32_t(here));
  server_time_ += double(passed) / 1000;
  const double ahead = now - server_time_;
  ahead_ = last_stamp_ ? std::min(ahead, ahead_ + (now - heard_at_) * MOST_DRIFT) : ahead;
  last_stamp_ = stamp;
  heard_at_ = now;
  return server_time_ + ahead_;
}

}
