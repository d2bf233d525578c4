#pragma once

#include <memory>

#include "voice/audio/opus.h"
#include "voice/session/track.h"
#include "voice/stream/sound_capture.h"

namespace voice {

// Sends the sound of the user's own stream.
class SoundTrack : public Track {
 public:
  explicit SoundTrack(std::unique_ptr<SoundCapture>);

  void flow(Line&, Flow, Time) override;
  void tick(Line&, Time) override;

 private:
  void pause();
  Result<void> send(Line&, const StereoBlock&);

  std::unique_ptr<SoundCapture> capture_;
  Result<audio::Encoder> encoder_ = audio::Encoder::for_stream();
  bool flows_ = false, is_announced_ = false;
  Time last_tick_;
  uint16_t sequence_;
  uint32_t timestamp_ = 0;
};

}
