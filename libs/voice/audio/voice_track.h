#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "voice/audio/mixer.h"
#include "voice/audio/sound_sender.h"
#include "voice/session/track.h"

namespace voice {

namespace audio {
class Worker;
}

// The voices of a call, both ways, and who is speaking. It switches the worker on and off and mutes it; the worker
// outlives it and serves no other track.
class VoiceTrack : public Track {
 public:
  // Adds the sound of watched streams to what is about to be played. `play` false: nothing will be played.
  using AddStreams = std::function<void(std::optional<Block>&, bool play, bool stalled)>;

  VoiceTrack(audio::Worker&, std::function<CallSettings()>, UserId own, AddStreams = {});
  ~VoiceTrack() override;

  void flow(Line&, Flow, Time) override;
  void peer(Line&, const Peer&, Time) override;
  void packet(Line&, const Rtp&, Time) override;
  void tick(Line&, Time) override;

 private:
  bool flows() const { return flow_ == Flow::Flowing || flow_ == Flow::Changing; }
  void follow_settings();
  void report_health(Time);
  bool has_stalled(Time);
  std::optional<Block> take_own_block(bool is_heard);
  void meter(const std::optional<Block>& own, bool is_heard, Time);
  Result<void> send(Line&, const std::optional<Block>& own);
  void play(bool is_stalled);
  void report_speaking(Line&, Time);

  audio::Worker& worker_;
  audio::Health& health_;
  std::function<CallSettings()> current_settings_;
  UserId own_;
  AddStreams add_streams_;

  CallSettings settings_;
  Flow flow_ = Flow::Stopped;
  std::optional<Time> last_tick_;  // none: the sound didn't flow then
  std::optional<Time> next_health_report_;

  audio::SoundSender sender_{Role::Call};
  bool had_own_block_ = false;  // waiting at the last tick
  Time speaks_until_;

  audio::Mixer mixer_;
  std::vector<UserId> speaking_;  // as reported
};

}
