#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// H.264 in RTP (RFC 6184, non-interleaved), both ways.
namespace voice::video {

struct Packet {
  uint16_t sequence = 0;
  uint32_t timestamp = 0;
  bool marker = false;  // the last of its frame
  std::string payload;
};

// Single units and FU-A fragments of at most 1166 bytes. They get their sequence numbers when they leave.
Result<std::vector<Packet>> packetize_h264_frame(std::string_view frame, uint32_t timestamp);

// Makes frames of single units, STAP-A and FU-A. A frame with anything wrong in it is dropped whole.
class Depacketizer {
 public:
  std::optional<std::string> take(const Packet&);  // in order; returns the frame that this packet completes
  void break_off();                                // packets are missing here
  bool take_loss();                                // whether anything was lost since the last call

 private:
  bool append(std::string_view payload);
  bool append_unit(std::string_view unit);
  bool append_aggregate(std::string_view units);
  bool append_fragment(std::string_view payload);
  bool append_bytes(std::string_view);
  void start_frame();

  std::string frame_;
  std::optional<uint32_t> timestamp_;
  bool is_in_fragment_ = false, is_broken_ = false, has_lost_ = false;
};

}
