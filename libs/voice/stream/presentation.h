#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "voice/session/track.h"

namespace voice::stream {

struct PresentationTag;

// How much later than planned a streamer's sound is really heard. The call's thread, which mixes the sound, reports
// this; the stream's thread delays the pictures by as much.
class PresentationClock : public std::enable_shared_from_this<PresentationClock> {
 public:
  PresentationTag tag(Time planned);
  void note_audio(Time arrival);
  void start_over();  // all tags so far are stale

 private:
  friend PresentationTag;

  std::mutex mutex_;
  uint64_t generation_ = 1;
  Time::duration offset_{};
  std::optional<Time> last_heard_at_, first_audio_at_;
};

// What a block of sound or a frame carries along.
struct PresentationTag {
  std::shared_ptr<PresentationClock> clock;
  uint64_t generation = 0;
  Time instant;

  bool is_stale() const;
  void report_played(Time) const;

  Time adjusted_instant(Time now) const;  // when sound of the same instant is heard
  Time ready_at(Time now, Time::duration lead) const;
};

}
