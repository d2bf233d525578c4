#pragma once

#include <cstdint>
#include <optional>

namespace shellglue {

// Converts the times of the window system's events to our clock. The window system counts milliseconds, from 0 again
// after 50 days. The event that arrived fastest shows how far the two clocks are apart; after a stall, many others
// arrive late and all at once.
class ServerClock {
 public:
  double time_of(uint32_t stamp, double now);  // in seconds of our clock, never later than now

 private:
  std::optional<uint32_t> last_stamp_;
  double server_time_ = 0;  // the time of that stamp, without starting from 0 again
  double ahead_ = 0;        // how far it is ahead of our clock
  double heard_at_ = 0;
};

}
