#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>

#include "voice/session/track.h"
#include "voice/stream/presentation.h"
#include "voice/video/rtp/rtcp.h"

namespace voice::stream {

constexpr std::chrono::milliseconds USUAL_DELAY{100};

// The delay that hides a source's jitter, 60 to 240 ms. It rises at once and falls slowly.
class JitterEstimator {
 public:
  void update(uint32_t timestamp, Media, Time arrival);
  Time::duration target_delay() const;

 private:
  double jitter_ms_ = 0, target_delay_ms_ = USUAL_DELAY.count();
  uint32_t last_timestamp_ = 0;
  std::optional<Time> last_arrival_;
};

// Plans when a watched stream's sound is heard and its pictures are seen. Each follows its own timestamps; where the
// server's sender reports say how the two belong together, the pictures drift towards the sound.
class StreamSync {
 public:
  struct Source {
    UserId user = 0;
    uint32_t ssrc = 0;
    Media media = Media::Video;
  };

  PresentationTag plan(const Source&, uint32_t timestamp, Time arrival);
  void on_sender_report(const video::SenderReport&, Time);
  void keep_only(const std::function<bool(const Source&)>&);

  // These are for sound that has been planned.
  void observe_audio_arrival(uint32_t ssrc, uint32_t timestamp, Time);
  Time::duration target_delay(uint32_t ssrc) const;
  PresentationTag note_produced(const Source&, uint32_t timestamp, Time);  // that sample goes to the mix now
  void reset_audio_source(uint32_t ssrc);

 private:
  struct Planned {
    uint32_t timestamp;
    Time at;
  };
  struct Report {
    video::SenderReport sent;
    Time received_at;
    Time planned_at;  // of the report's timestamp, as far as it was known then
  };
  struct Entry {
    Source source;
    std::shared_ptr<PresentationClock> clock;
    JitterEstimator jitter;
    std::optional<Time> last_arrival;
    std::optional<Planned> last;
    std::optional<Report> report;
    Time::duration applied_delay = USUAL_DELAY;
    std::chrono::duration<double> lip_offset{};
  };

  Entry& entry_of(const Source&);
  const Report* audio_anchor(UserId, Time now) const;
  static Time plan_audio(const Entry&, uint32_t timestamp, Time arrival);
  Time plan_video(Entry&, uint32_t timestamp, Time arrival, Time::duration since_last) const;
  static Time::duration towards_sound(Entry&, const Report& anchor, Planned, Time arrival, Time::duration step);

  std::map<uint32_t, Entry> entries_;  // by SSRC; the tracks admit 16 of each kind
};

}
