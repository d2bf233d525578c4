#pragma once

#include <cstdint>
#include <optional>

#include "voice/session/track.h"
#include "voice/video/rtp/rtcp.h"

namespace voice::video {

// Loss and jitter of one source, as appendices A.1, A.3 and A.8 of RFC 3550 count them.
class Reception {
 public:
  void record_packet(uint16_t sequence, uint32_t timestamp, Time);
  void record_sender_report(const SenderReport&, Time);

  std::optional<ReportBlock> take_report(uint32_t ssrc, Time);  // none before the first packet

 private:
  int64_t received_ = 0, first_ = 0, highest_ = 0;  // sequence numbers with their wraps
  int64_t expected_at_report_ = 0, received_at_report_ = 0;
  std::optional<uint16_t> confirms_jump_;
  std::optional<uint32_t> transit_;
  double jitter_ = 0;
  uint32_t sender_report_ = 0;
  std::optional<Time> sender_report_at_;
};

}
