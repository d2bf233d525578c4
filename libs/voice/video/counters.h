#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <deque>
#include <mutex>

#include "voice/call/engine.h"

namespace voice::video {

enum class Backend : uint8_t { None, Hardware, OpenH264 };

// What one video has done so far. Encoder, track and decoder count on their threads; the interface reads.
class VideoCounters {
 public:
  std::atomic<uint64_t> frames = 0, bytes = 0, dropped_frames = 0, key_frame_requests = 0;
  std::atomic<uint32_t> width = 0, height = 0;
  std::atomic<Backend> backend = Backend::None;

  // The rates are averages over the last second or two, worked out here: nothing runs while nobody looks.
  VideoStats read(std::chrono::steady_clock::time_point now = std::chrono::steady_clock::now());

 private:
  struct Sample {
    uint64_t frames, bytes;
    std::chrono::steady_clock::time_point at;
  };

  std::mutex mutex_;
  std::deque<Sample> samples_;
  float frames_per_second_ = 0;
  uint32_t kilobits_per_second_ = 0;
};

}
