#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "voice/audio/block.h"

namespace voice::audio {

// Converts from a microphone's rate to 48 kHz, by a polyphase windowed sinc. It counts in whole numbers, so it never
// drifts.
class CaptureResampler {
 public:
  explicit CaptureResampler(uint32_t rate);  // 8000 or more

  std::span<const float> push(float sample);  // the resulting samples; valid until the next call
  void reset();

 private:
  void remember(float sample);

  uint32_t up_, down_;  // 48000 : rate, in lowest terms
  size_t phases_ = 0, taps_ = 0;
  std::vector<float> filters_;  // phase after phase; empty at 48 kHz
  std::vector<float> history_;  // the last `taps_` samples stored twice, so that they are always in one piece
  size_t oldest_ = 0;
  uint32_t position_ = 0;  // between two samples, in steps of 1 / up_
  bool is_primed_ = false;
  std::array<float, SAMPLE_RATE / 8000> out_{};
};

}
