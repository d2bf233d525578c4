#include "voice/video/counters.h"

#include <algorithm>

namespace voice::video {
namespace {

using namespace std::chrono_literals;

constexpr const char* BACKEND_NAMES[] = {"", "VA-API (hardware)", "OpenH264"};

}

VideoStats VideoCounters::read(std::chrono::steady_clock::time_point now) {
  const std::lock_guard lock(mutex_);
  const Sample newest{frames, bytes, now};
  while (samples_.size() > 1 && now - samples_[1].at >= 1s) samples_.pop_front();
  if (!samples_.empty() && now - samples_.front().at >= 250ms) {
    const Sample& oldest = samples_.front();
    const double seconds = std::chrono::duration<double>(now - oldest.at).count();
    frames_per_second_ = (newest.frames - oldest.frames) / seconds;
    kilobits_per_second_ = std::min<double>((newest.bytes - oldest.bytes) * 8 / 1000.0 / seconds, UINT32_MAX);
  }
  if (samples_.empty() || now - samples_.back().at >= 100ms) samples_.push_back(newest);
  return {.backend = BACKEND_NAMES[size_t(backend.load())],
          .dropped_frames = dropped_frames,
          .key_frame_requests = key_frame_requests,
          .width = width,
          .height = height,
          .frames_per_second = frames_per_second_,
          .kilobits_per_second = kilobits_per_second_};
}

}
