#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

namespace voice {

// Payload types
constexpr uint8_t RTP_PADDING = 96, RTP_H264 = 101, RTP_RTX = 102, RTP_OPUS = 120;

constexpr size_t LARGEST_DATAGRAM = 4096;
constexpr size_t RTP_OVERHEAD = 32;  // header, tag and counter around the payload of a packet without extensions

// A packet of media before it is sealed, or after it was opened.
struct Rtp {
  uint8_t type = 0;
  bool marker = false;
  bool is_stream_sound = false;  // travels as a header extension
  uint16_t sequence = 0;
  uint32_t timestamp = 0, ssrc = 0;
  std::optional<uint16_t> transport_sequence;  // the server's count of all that it sent to us
  std::string payload;

  bool operator==(const Rtp&) const = default;
};

}
