#pragma once

#include <cstdint>
#include <optional>

namespace shellglue {

// The window system stamps its events in milliseconds of a clock of its own, which begins anew after 50 days. What took
// the shortest way here tells how the two clocks differ; after a stall the others come late, all at once.
class ServerClock {
 public:
  double time_of(uint32_t stamp, double now);  // in seconds of our clock, never later than now

 private:
  std::optional<uint32_t> last_stamp_;
  double server_time_ = 0;  // of that stamp, counted on
  double ahead_ = 0;        // of our clock
  double heard_at_ = 0;
};

}
