#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <optional>
#include <variant>
#include <vector>

#include "voice/session/track.h"
#include "voice/video/rtp/packets.h"

namespace voice::video {

// Puts one source's packets in order. A missing one is asked for and waited for: 120 ms at first, up to 400 ms where
// retransmissions prove slow. Holds at most 2048 packets and 2.5 MiB.
class ReorderBuffer {
 public:
  struct Ordered {
    Packet packet;
    bool follows_loss = false;
  };

  bool insert(Packet, Time);  // true: the buffer started anew, and what it held is lost
  std::optional<Ordered> next_in_order(Time);
  std::vector<uint16_t> take_nacks(Time);  // the numbers to ask for now

  Time::duration hold() const { return hold_; }

 private:
  struct Hole {
    uint16_t sequence = 0;
    Time noticed_at, asked_at;
    int requests = 0;
  };

  void note_late(uint16_t sequence, Time);
  void adapt_hold(const Hole&, Time);
  void restart_at(uint16_t sequence);

  std::optional<uint16_t> next_;
  std::deque<std::variant<Hole, Packet>> window_;  // from `next_` on; ends with a packet
  std::deque<Hole> given_up_;
  size_t bytes_ = 0;
  bool last_was_far_behind_ = false;
  Time::duration hold_ = std::chrono::milliseconds(120);
  Time next_nack_at_;
};

}
