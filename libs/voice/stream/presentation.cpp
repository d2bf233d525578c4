/*
 * Measures how late a stream's sound is heard and shifts the instants of its tags by that. Tags
 * share ownership of their clock, whose mutex guards its state between threads. Starting over
 * raises the generation, so reports from older tags no longer count.
 */
#include "voice/stream/presentation.h"

#include <algorithm>

namespace voice::stream {

using namespace std::chrono_literals;

PresentationTag PresentationClock::tag(Time planned) {
  const std::lock_guard lock(mutex_);
  return {shared_from_this(), generation_, planned};
}

void PresentationClock::note_audio(Time arrival) {
  const std::lock_guard lock(mutex_);
  if (!first_audio_at_) first_audio_at_ = arrival;
}

void PresentationClock::start_over() {
  const std::lock_guard lock(mutex_);
  ++generation_;
  last_heard_at_ = first_audio_at_ = std::nullopt;
}

bool PresentationTag::is_stale() const {
  const std::lock_guard lock(clock->mutex_);
  return generation != clock->generation_;
}

void PresentationTag::report_played(Time played) const {
  const std::lock_guard lock(clock->mutex_);
  const Time::duration late = played - instant;
  if (generation != clock->generation_ || abs(late) > 1s) return;
  // The first report is taken whole, later ones by a sixteenth: an offset of 40 ms and a report of
  // 72 ms give 42 ms.
  clock->offset_ = clock->last_heard_at_ ? clock->offset_ + (late - clock->offset_) / 16 : late;
  clock->last_heard_at_ = played;
}

Time PresentationTag::adjusted_instant(Time now) const {
  const std::lock_guard lock(clock->mutex_);
  // Two seconds after the last sound heard, the pictures return to their planned instants.
  const bool is_heard = generation == clock->generation_ && clock->last_heard_at_ && now - *clock->last_heard_at_ < 2s;
  return is_heard ? instant + clock->offset_ : instant;
}

Time PresentationTag::ready_at(Time now, Time::duration lead) const {
  constexpr auto SOUND_NEEDS = 200ms;  // from its first packet to the ear; the pictures don't start without it
  // This must come before the lock: adjusted_instant takes the same mutex, which can't be locked
  // twice by one thread.
  const Time ready = adjusted_instant(now) - lead;
  const std::lock_guard lock(clock->mutex_);
  if (!clock->first_audio_at_ || clock->last_heard_at_) return ready;
  return std::max(ready, *clock->first_audio_at_ + SOUND_NEEDS);
}

}
