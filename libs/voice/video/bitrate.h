#pragma once

#include <cstdint>
#include <optional>

#include "voice/session/track.h"

namespace voice::video {

constexpr uint32_t LEAST_BITRATE = 250'000;

// Bits a second for a video of that size: what is announced, and the most that is ever sent.
uint32_t target_bitrate(uint32_t width, uint32_t height, uint32_t frames_per_second);

// The rate at which to send, from what the receivers report.
class BitrateController {
 public:
  BitrateController(uint32_t most, Time now) : most_(most), current_(most), updated_at_(now), cut_at_(now) {}

  void set_max_level(uint32_t most) { most_ = most; }  // the current rate follows step by step
  void note_loss(uint8_t fraction);                    // in 256ths
  void note_estimate(uint32_t remb);
  bool update(Time);  // true: the rate has changed, at most once a second

  uint32_t current() const { return current_; }

 private:
  uint32_t most_, current_;
  Time updated_at_, cut_at_;
  uint32_t limit_ = 0;
  Time limit_ends_at_;

  // What the receivers have reported since the last update.
  std::optional<uint8_t> worst_loss_;
  std::optional<uint32_t> lowest_limit_;
};

}
