#pragma once

#include <optional>

#include "voice/audio/block.h"

namespace voice::audio {

// Automatic gain: brings quiet speech up to -20 dB. Steady noise doesn't count as speech, and no peak may clip.
class AutoGain {
 public:
  float process(Block&);  // returns the gain that it applied, in dB

 private:
  void follow_speech(float level_db);

  std::optional<float> speech_db_;
  float noise_floor_db_ = -60, target_db_ = 0;
  float gain_ = 1;  // at the end of the last block
  uint64_t speech_blocks_ = 0;
};

}
