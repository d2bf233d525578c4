#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "voice/audio/health.h"

namespace voice::audio {

// The packets of one speaker, given out in their order and some 40 ms late, so that uneven arrival isn't heard.
class JitterBuffer {
 public:
  void push(uint16_t sequence, std::string packet, Health&);

  // None: nothing to play yet. Empty: the packet is lost and is to be concealed.
  std::optional<std::string> next(Health&);

 private:
  struct Packet {
    uint16_t sequence;
    std::string opus;
  };

  uint16_t distance_to(uint16_t sequence) const { return sequence - *expected_; }
  std::string take_first();
  void catch_up(Health&);

  std::vector<Packet> queue_;  // in order, none before the expected one
  std::optional<uint16_t> expected_;
  int blocks_to_wait_ = 0;
  int misses_ = 0, overfull_ = 0;   // in a row
  bool has_fallen_silent_ = false;  // the last packet said so
};

}
