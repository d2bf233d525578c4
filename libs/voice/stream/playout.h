#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>

#include "voice/session/track.h"
#include "voice/stream/presentation.h"
#include "voice/video/frame.h"

namespace voice::stream {

// Holds a watched stream's frames until they are due at the decoder: at most 64, or 8 MiB. Each needs the one before,
// so any failure empties the queue.
class VideoPlayout {
 public:
  bool push_frame(video::Frame, PresentationTag, Time);  // false: dropped, and a key frame is needed

  std::optional<Time> ready_at(Time now, Time::duration lead) const;  // of the first frame
  bool is_too_late(Time now) const;                                   // the first frame, by more than 250 ms
  video::Frame take_first();

  void clear();
  uint64_t take_discarded();  // how many were cleared away since the last call

 private:
  struct Entry {
    video::Frame frame;
    PresentationTag tag;
  };

  std::deque<Entry> entries_;
  size_t bytes_ = 0;
  uint64_t discarded_ = 0;
};

}
