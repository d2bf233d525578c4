#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <vector>

#include "voice/session/track.h"
#include "voice/video/frame.h"
#include "voice/video/rtp/packets.h"
#include "voice/video/rtp/reception.h"
#include "voice/video/rtp/reorder.h"
#include "voice/video/rtp/transport_feedback.h"

namespace voice::video {

class VideoCounters;

// Where received frames go: RemoteCameras in a call, the playout queue of a watched stream.
class FrameSink {
 public:
  virtual ~FrameSink() = default;

  virtual void expect(UserId) {}       // they have announced video
  virtual void forget(UserId) = 0;     // they send none any more
  virtual bool take(Frame, Time) = 0;  // false: it was dropped, and a key frame is needed

  virtual bool goes_on_after_loss(UserId) { return false; }  // false: it gets nothing until a key frame comes
  virtual std::vector<UserId> take_key_frame_wishes() = 0;
  virtual VideoCounters* counters(UserId) = 0;  // null: none are kept
};

// Makes frames of the others' packets, asks for what is missing, and reports on what arrives. Up to 16 sources.
class VideoReceiver final : public Track {
 public:
  struct Counts {
    uint64_t frames = 0, losses = 0;
    uint64_t unknown_packets = 0, empty_packets = 0, unopened_frames = 0, malformed_rtcp = 0;
  };

  VideoReceiver(Role, FrameSink&);
  ~VideoReceiver() override;  // logs what it had to drop

  void want_key_frame(UserId);
  void want_key_frames();  // of everybody
  bool has_sources() const { return !sources_.empty(); }
  bool has_source(UserId, uint32_t ssrc) const;
  const Counts& counts() const { return counts_; }

  void flow(Line&, Flow, Time) override;
  void peer(Line&, const Peer&, Time) override;
  void packet(Line&, const Rtp&, Time) override;
  void rtcp(Line&, std::string_view, Time) override;
  void tick(Line&, Time) override;

 private:
  struct Source {
    UserId user = 0;
    uint32_t ssrc = 0, rtx = 0;
    ReorderBuffer reorder;
    Depacketizer depacketizer;
    Reception reception;
    bool has_had_key_frame = false;
    uint16_t newest_sequence = 0;
    std::optional<Time> newest_at, key_frame_asked_at;
  };

  Source* find(uint32_t Source::* kind, uint32_t ssrc);
  Result<void> announce(UserId, const VideoSsrcs&);
  void keep_only(UserId, const std::vector<VideoSsrcs>&);
  void receive(Line&, Source&, Packet, Time);
  void drain(Line&, Source&, Time);
  bool hand_on(Line&, Source&, std::string_view sealed, uint32_t timestamp, Time);
  void ask_for_packets(Line&, Time);
  void ask_for_key_frames(Line&, Time);
  void report(Line&, Time);

  const Role role_;
  FrameSink& sink_;
  bool has_keys_ = false, is_flowing_ = false;
  std::vector<Source> sources_;
  std::set<UserId> awaiting_key_frame_;
  TransportFeedback arrivals_;
  Time next_wants_at_, next_report_at_, next_feedback_at_;
  Counts counts_;
};

}
