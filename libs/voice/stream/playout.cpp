/*
 * Queues encoded video frames with their presentation tags, first in, first out. A caller pushes
 * frames, asks when the first is ready or whether it is too late, and then takes it. The byte
 * count must match the queued buffers, so each way in or out adjusts it.
 */
#include "voice/stream/playout.h"

#include <utility>

namespace voice::stream {
namespace {

using namespace std::chrono_literals;

constexpr size_t MOST_FRAMES = 64, MOST_BYTES = 8 << 20;
constexpr auto MOST_EARLY = 500ms, MOST_LATE = 250ms;

}

bool VideoPlayout::push_frame(video::Frame frame, PresentationTag tag, Time now) {
  // A change of user or SSRC, or an instant that goes back, breaks the chain of frames. A key
  // frame may start a new one, even outside the time window. After false the caller must wait for
  // a key frame itself, as an empty queue accepts any frame that is in time.
  const Entry* last = entries_.empty() ? nullptr : &entries_.back();
  const bool follows =
      !last || (tag.instant >= last->tag.instant && frame.user == last->frame.user && frame.ssrc == last->frame.ssrc);
  if (!follows || tag.instant > now + MOST_EARLY || tag.instant < now - MOST_LATE) {
    clear();
    if (!frame.is_key) return false;
  }
  if (entries_.size() == MOST_FRAMES || bytes_ + frame.annex_b.capacity() > MOST_BYTES) {
    clear();
    return false;
  }
  bytes_ += frame.annex_b.capacity();
  entries_.push_back({std::move(frame), std::move(tag)});
  return true;
}

std::optional<Time> VideoPlayout::ready_at(Time now, Time::duration lead) const {
  if (entries_.empty()) return {};
  return entries_.front().tag.ready_at(now, lead);
}

bool VideoPlayout::is_too_late(Time now) const {
  // With sound heard 100 ms late, a frame planned for 1000 ms is too late after 1350 ms.
  return !entries_.empty() && now - entries_.front().tag.adjusted_instant(now) > MOST_LATE;
}

// Needs a queue that isn't empty. The bytes are subtracted first, because the move may change the
// capacity.
video::Frame VideoPlayout::take_first() {
  bytes_ -= entries_.front().frame.annex_b.capacity();
  video::Frame frame = std::move(entries_.front().frame);
  entries_.pop_front();
  return frame;
}

void VideoPlayout::clear() {
  discarded_ += entries_.size();
  entries_.clear();
  bytes_ = 0;
}

uint64_t VideoPlayout::take_discarded() {
  return std::exchange(discarded_, 0);
}

}
