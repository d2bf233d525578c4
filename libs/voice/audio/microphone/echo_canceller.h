#pragma once

#include <memory>

#include "voice/audio/block.h"

namespace webrtc {
class AudioProcessing;
}

namespace voice::audio {

// Removes the speaker's sound from what the microphone hears. The same library can remove steady hiss, which the neural
// suppressor leaves in.
class EchoCanceller {
 public:
  struct Stages {
    bool echo = false, hiss = false;
    bool operator==(const Stages&) const = default;
  };

  explicit EchoCanceller(Stages);
  ~EchoCanceller();

  const Stages stages;

  void process_render(Block played);
  void process_capture(Block&);

 private:
  struct Release {
    void operator()(webrtc::AudioProcessing*) const;
  };
  std::unique_ptr<webrtc::AudioProcessing, Release> processing_;
};

}
