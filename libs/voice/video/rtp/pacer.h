#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "voice/session/track.h"
#include "voice/video/rtp/packets.h"

namespace voice::video {

// Lets a frame's packets leave at 2.5 times the bit rate instead of in one burst, and gives retransmissions a fifth of
// the rate.
class SendPacer {
 public:
  void queue_frame(std::vector<Packet>, Time, uint32_t bitrate);  // in place of what was left
  void clear() { packets_.clear(); }

  bool allow_retransmission(Time, uint32_t bitrate);
  std::vector<Packet> take_due(Time, uint32_t bitrate);

  bool is_empty() const { return packets_.empty(); }
  Time next_wake() const { return next_wake_; }
  Time last_progress() const { return last_progress_; }

 private:
  static constexpr double BURST_BYTES = 4800;

  void refill(Time, uint32_t bitrate);
  Time::duration wait(uint32_t bitrate) const;

  std::deque<Packet> packets_;
  double send_budget_ = BURST_BYTES, resend_budget_ = 0;
  Time refilled_at_, last_progress_, next_wake_;
};

}
