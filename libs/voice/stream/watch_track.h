/*
 * Joins one line to the sound mix and the picture slot for a single watched stream. The line
 * drives it through the Track methods, and the video receiver hands finished frames back through
 * the privately inherited FrameSink. Sound and pictures share one StreamSync, which is what lets
 * them be planned together.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "voice/session/track.h"
#include "voice/stream/mix.h"
#include "voice/stream/playout.h"
#include "voice/stream/receive_audio.h"
#include "voice/stream/sync.h"
#include "voice/video/decoder.h"
#include "voice/video/picture_slot.h"
#include "voice/video/receiver.h"

namespace voice::stream {

// Somebody's stream: its sound goes to the call's mix, and its pictures reach the slot as their sound reaches the ear.
// The slot's counters are the stream's.
class WatchTrack final : public Track, video::FrameSink {
 public:
  WatchTrack(StreamMix::Input, std::shared_ptr<video::PictureSlot>, video::DecoderSetup);
  ~WatchTrack() override;

  void flow(Line&, Flow, Time) override;
  void peer(Line&, const Peer&, Time) override;
  void packet(Line&, const Rtp&, Time) override;
  void rtcp(Line&, std::string_view, Time) override;
  void tick(Line&, Time) override;
  std::optional<Time> wake_at() override;
  void wake(Line&, Time) override;

 private:
  // Nothing to do: peer() prunes the plans, and wake() drops frames whose source is gone.
  void forget(UserId) override {}
  bool take(video::Frame, Time) override;
  std::vector<UserId> take_key_frame_wishes() override;
  video::VideoCounters* counters(UserId) override { return &slot_->counters(); }

  bool take_sound(Line&, const Rtp&, Time);
  Time::duration lead() const;
  void mind_progress(Line&, Time);

  StreamMix::Input mix_;
  const std::shared_ptr<video::PictureSlot> slot_;
  StreamSync sync_;
  // Built on sync_, so it must be declared after it.
  StreamAudioReceiver sound_{sync_};
  // Gets this object while playout_ and decoder_ don't exist yet, so it must not call the sink
  // from its constructor.
  video::VideoReceiver receiver_{Role::Watch, *this};
  VideoPlayout playout_;
  video::Decoder decoder_;

  bool is_flowing_ = false;
  uint64_t pictures_ = 0, dropped_sound_packets_ = 0;
  // They start at the clock's epoch, so the first checks find everything long overdue.
  Time last_tick_at_, last_picture_at_, last_key_frame_at_, next_wants_at_;
};

}
