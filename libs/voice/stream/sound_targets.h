#pragma once

#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>

#include "platform/desktop_sound.h"
#include "voice/session/track.h"

namespace voice {

// Which of the desktop's sounds a stream carries, and their sum. Never the call's own: that would come back to the
// viewers as an echo. For one thread.
class SoundTargets {
 public:
  explicit SoundTargets(desktop_sound::Desktop& desktop) : desktop_(desktop) {}

  // Call this some four times a second, and when players have come or changed. An error: there will be no sound.
  Result<void> watch(Time now);
  void mix_into(std::span<float> stereo, Time now);
  void pass_over(Time now);  // in place of mix_into() while nobody listens, so that it can go on without a gap

 private:
  struct Target {
    bool is_playing = false, has_ended = false;
    std::unique_ptr<desktop_sound::Tap> tap;  // none: it waits for a place, or for another try
    std::deque<float> samples;
    bool is_primed = false, has_run = false;
    Time heard_at, retry_at;
    int failures = 0;  // in a row, before it ever ran
  };

  std::vector<int> ancestry_of(int process);
  std::vector<desktop_sound::Player> strangers_among(std::vector<desktop_sound::Player>);
  static bool read_tap(Target&, size_t most, Time now);
  void check_tap(Target&, Time now);
  bool make_room_for(const Target&);
  Result<void> check_progress(Time now);

  desktop_sound::Desktop& desktop_;
  std::map<uint32_t, Target> targets_;  // by the player's id
  std::set<int> own_family_;            // remembered, since a process whose parent ends is handed to another
  std::optional<int> failed_listings_;  // in a row; none: none has succeeded yet
  bool has_ever_captured_ = false;
  std::optional<Time> failing_since_;
};

}
