#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "voice/session/track.h"

// RTCP as the voice server reads and writes it. It shares no code with the client's, whose faults it is to find.
namespace voice::testing::server {

inline constexpr uint32_t OWN_SSRC = 1;

struct Feedback {
  enum Kind : uint8_t { ReceiverReport, Nack, PictureLoss, TransportWide, SenderReport } kind{};
  uint32_t sender = 0;
  std::vector<uint32_t> about;     // SSRCs
  std::vector<uint16_t> received;  // transport sequences
  std::string bytes;
};

// None: malformed, or with a packet that no client has reason to send.
std::optional<std::vector<Feedback>> read_feedback(std::string_view compound);

std::string receiver_report(uint32_t ssrc, uint8_t fraction_lost, uint32_t lost, uint32_t highest_sequence);
std::string remb(uint32_t ssrc, uint32_t bitrate);

}
