/*
 * Ties a capture to a sender: the line's flow starts and stops it, and a tick passes on at most
 * one block.
 */
#pragma once

#include <memory>

#include "voice/audio/sound_sender.h"
#include "voice/session/track.h"
#include "voice/stream/sound_capture.h"

namespace voice {

// Sends the sound of the user's own stream.
class SoundTrack : public Track {
 public:
  explicit SoundTrack(std::unique_ptr<SoundCapture> capture) : capture_(std::move(capture)) {}

  void flow(Line&, Flow, Time) override;
  void tick(Line&, Time) override;

 private:
  void pause();

  std::unique_ptr<SoundCapture> capture_;
  audio::SoundSender sender_{Role::Stream};
  bool flows_ = false;
  // From this tick() knows a gap.
  Time last_tick_;
};

}
