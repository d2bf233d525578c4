#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <thread>

#include "voice/audio/block.h"

namespace desktop_sound {
class Desktop;
}

namespace voice {

// The sound that a stream is to carry: the newest 100 ms, in stereo.
class SoundCapture {
 public:
  SoundCapture() = default;  // silent but for what is pushed

  // What other programs play, gathered by a thread of its own. Never waits; when it fails, the log says why and the
  // stream goes on without sound.
  static std::unique_ptr<SoundCapture> of_desktop();
  static std::unique_ptr<SoundCapture> of(std::unique_ptr<desktop_sound::Desktop>);

  void push(std::span<const float> stereo);  // any thread

  void set_heard(bool is_heard) { is_heard_ = is_heard; }  // false: nobody watches, and the thread may rest
  std::optional<StereoBlock> take();
  void clear();

 private:
  void gather(desktop_sound::Desktop&, std::stop_token);

  std::atomic<bool> is_heard_ = true;
  std::mutex mutex_;
  std::deque<float> samples_;
  std::jthread thread_;  // ends first: it pushes
};

}
