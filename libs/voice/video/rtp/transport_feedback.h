#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>

#include "voice/session/track.h"

namespace voice::video {

// Reports to the server when its packets arrived, by their transport-wide numbers. The server adapts its rate to that.
class TransportFeedback {
 public:
  void record_arrival(uint16_t sequence, Time);
  std::optional<std::string> build_feedback(uint32_t own_ssrc, Time);  // on the next 256 packets, at most

 private:
  using Tick = int64_t;  // 250 µs

  Tick tick_of(Time);
  void forget(size_t count);

  std::optional<Time> start_;
  std::optional<uint16_t> base_;
  std::deque<std::optional<Tick>> arrivals_;  // from `base_` on; ends with an arrival
  Tick last_arrival_ = 0;
  uint8_t messages_ = 0;
};

}
