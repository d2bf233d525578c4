#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "voice/session/track.h"
#include "voice/video/bitrate.h"
#include "voice/video/rtp/pacer.h"
#include "voice/video/rtp/retransmission.h"
#include "voice/video/source.h"

namespace voice::video {

// Sends a camera (Role::Call) or a shared screen (Role::Stream): announces it, paces its frames, repeats what was lost
// and steers its encoder by what the receivers report. A camera that ends is withdrawn; a screen ends its connection.
class VideoSender final : public Track {
 public:
  explicit VideoSender(Role);
  ~VideoSender() override;

  void set_source(std::shared_ptr<VideoSource>);  // null: none. From any thread; holds from the next tick

  void flow(Line&, Flow, Time) override;
  void rtcp(Line&, std::string_view, Time) override;
  void tick(Line&, Time) override;
  std::optional<Time> wake_at() override;
  void wake(Line&, Time) override;

  uint64_t malformed_rtcp() const { return malformed_rtcp_; }

 private:
  void change_source(Line&, std::shared_ptr<VideoSource>, Time);
  void announce(Line&);
  void pause();
  void restart_with_key_frame();
  std::optional<EncodedFrame> next_frame(Line&, Time);
  void queue(Line&, EncodedFrame, Time);
  void send_due(Line&, Time);
  void send(Line&, const Rtp&, const char* failure);

  const Role role_;
  std::mutex mutex_;
  std::optional<std::shared_ptr<VideoSource>> next_source_;  // under the lock

  std::shared_ptr<VideoSource> source_;
  bool is_flowing_ = false;
  bool is_announced_ = false;  // to this server, and not withdrawn since
  VideoFormat format_;         // as announced: that of a shared window follows its size
  bool is_sending_ = false, awaits_key_frame_ = true, has_sent_key_frame_ = false;
  int failures_in_a_row_ = 0;
  uint16_t sequence_, rtx_sequence_;
  SendPacer pacer_;
  RetransmissionHistory history_;
  BitrateController bitrate_{LEAST_BITRATE, {}};
  Time next_key_frame_wish_at_;
  uint64_t malformed_rtcp_ = 0;
};

}
