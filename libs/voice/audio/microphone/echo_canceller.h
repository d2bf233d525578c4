#pragma once

#include <memory>

#include "voice/audio/block.h"

namespace webrtc {
class AudioProcessing;
}

namespace voice::audio {

// Takes what the speaker has played out of what the microphone hears. The same library can take out steady hiss, which
// the neural suppressor leaves in.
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
