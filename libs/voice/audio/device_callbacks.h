#pragma once

#include <atomic>
#include <span>

#include "platform/audio_devices.h"
#include "voice/audio/microphone/channel_mixer.h"
#include "voice/audio/microphone/resampler.h"
#include "voice/audio/shared.h"

// Turns a device's samples into the worker's blocks and back. This runs on the thread of the sound system, so it takes
// no lock, allocates nothing and logs nothing. The public members are what the worker may touch.
namespace voice::audio {

class Capture {
 public:
  Capture(Shared&, const audio_devices::Device&);

  void hear(std::span<const float>);

  BlockRing blocks{RING_BLOCKS};
  std::atomic<uint64_t> callbacks = 0;  // also while muted: the microphone's sign of life

 private:
  Shared& shared_;
  size_t channels_;
  ChannelMixer mixer_;
  CaptureResampler resampler_;
  uint64_t epoch_ = 0;
  Block block_{};
  size_t filled_ = 0;
};

class Playback {
 public:
  Playback(Shared&, const audio_devices::Device&);

  void fill(std::span<float>);

  BlockRing blocks{RING_BLOCKS};
  BlockRing monitor{3};           // the user's own voice, mixed in
  BlockRing played{RING_BLOCKS};  // back to the worker, for the echo canceller

 private:
  float next_at_device_rate();
  float next_sample();
  Block next_paced_block();
  void reset();

  static constexpr int LONG_PAUSE = 6;  // blocks; a shorter pause means that sound was missing

  Shared& shared_;
  size_t channels_;
  double step_;  // samples at 48 kHz for each sample of the device
  uint64_t epoch_ = 0;

  Block block_{};
  size_t cursor_ = BLOCK_SAMPLES;
  float previous_ = 0, current_ = 0;
  double position_ = 1;  // between `previous_` and `current_`

  int pause_ = LONG_PAUSE;  // silent blocks in a row, as no sound was there
  bool has_waited_ = false;
};

}
