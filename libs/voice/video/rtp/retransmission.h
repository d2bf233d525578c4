#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>

#include "voice/session/track.h"
#include "voice/video/rtp/packets.h"

namespace voice::video {

// The last second of sent packets, and which of them receivers have asked for again.
class RetransmissionHistory {
 public:
  void remember(Packet, Time);  // numbered without gaps
  void prune(Time);

  bool queue_nacks(std::span<const uint16_t> sequences, Time);  // false: one is gone, only a key frame helps
  bool has_pending() const { return !pending_.empty(); }
  std::optional<Packet> next_retransmission(Time);

 private:
  struct Sent {
    Packet packet;
    Time sent_at, resent_at;
    int resends = 0;
  };

  Sent* resendable(uint16_t sequence);
  void forget_oldest();

  std::deque<Sent> sent_;
  std::deque<uint16_t> pending_;
  size_t bytes_ = 0;
};

}
