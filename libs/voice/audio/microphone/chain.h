#pragma once

#include <optional>

#include "voice/audio/microphone/echo_canceller.h"
#include "voice/audio/microphone/gain_control.h"
#include "voice/audio/microphone/noise_suppressor.h"
#include "voice/call/controls.h"

namespace voice::audio {

// What the microphone's sound goes through before the gate. A stage lives while its switch is on.
class MicProcessor {
 public:
  void process_render(const Block& played, const AudioSettings&);
  float process_capture(Block&, const AudioSettings&);  // returns the automatic gain, in dB

  void forget_sound();                        // each stage holds back some sound, which would come out after a pause
  void forget_echo() { canceller_.reset(); }  // other devices have another echo

 private:
  void follow(const AudioSettings&);

  std::optional<EchoCanceller> canceller_;
  std::optional<AutoGain> auto_gain_;
  std::optional<NoiseSuppressor> suppressor_;
};

}
