#pragma once

#include "voice/audio/device_callbacks.h"
#include "voice/audio/microphone/chain.h"
#include "voice/audio/microphone/voice_gate.h"

namespace voice::audio {

enum class Use { Call, MicTest };  // in a test, what would be sent goes to the speaker

// Moves the blocks that wait between the devices and the call. Never waits.
class BlockPass {
 public:
  BlockPass(Controls& controls, Shared& shared, Use use) : controls_(controls), shared_(shared), use_(use) {}

  void run(Playback&, Capture*);                    // null: no microphone
  void forget_echo() { processor_.forget_echo(); }  // other devices have another echo
  void show_level(float level_db);

 private:
  void take_from_microphone(Block&, Playback&, const AudioSettings&);
  void send(Block, Playback&, const AudioSettings&);
  void play_others(Playback&, const AudioSettings&);

  Controls& controls_;
  Shared& shared_;
  Use use_;
  MicProcessor processor_;
  VoiceGate gate_;
};

}
