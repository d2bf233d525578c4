#pragma once

#include <optional>
#include <utility>

#include "voice/audio/block.h"
#include "voice/call/controls.h"

namespace voice::audio {

constexpr int HANGOVER_BLOCKS = 10;  // somebody still counts as speaking this long after the last loud block

// The level above which the user is speaking. With the push-to-talk key up, nothing is above it.
float speaking_threshold_db(TransmitMode, float gate_threshold_db);

// Decides which blocks of the microphone are sent, and fades them in and out.
class VoiceGate {
 public:
  bool pass(Block&, TransmitMode, float threshold_db);

  // After the gate has opened by voice: the block before, to be sent first, so that the first syllable isn't cut.
  std::optional<Block> take_pre_roll() { return std::exchange(pre_roll_, std::nullopt); }

 private:
  void fade(Block&, bool is_up);

  std::optional<Block> held_, pre_roll_;
  float gain_ = 0;
  int hangover_ = 0;
};

}
