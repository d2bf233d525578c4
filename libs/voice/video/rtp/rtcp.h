#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// RTCP in the clear (RFC 3550, 4585 and 5104).
namespace voice::video {

enum RtcpType : uint8_t { SENDER_REPORT = 200, RECEIVER_REPORT = 201, TRANSPORT_FEEDBACK = 205, MEDIA_FEEDBACK = 206 };

struct SenderReport {
  uint32_t ssrc = 0;
  uint64_t ntp = 0;  // seconds, 32.32
  uint32_t rtp = 0;  // the same moment
};

struct RtcpFeedback {
  // About the SSRC that was asked for
  std::vector<uint16_t> nack_sequences;  // distinct, at most 128
  bool picture_loss = false;             // or another wish for a key frame
  std::optional<uint32_t> remb_bitrate;  // the lowest
  std::optional<uint8_t> fraction_lost;  // the highest

  std::vector<SenderReport> sender_reports;  // of any SSRC, at most 32
};

// None: malformed anywhere.
std::optional<RtcpFeedback> read_rtcp_feedback(std::string_view compound, uint32_t ssrc = 0);

struct ReportBlock {
  uint32_t ssrc = 0;
  uint8_t fraction_lost = 0;
  int32_t lost = 0;  // 24 bits
  uint32_t highest_sequence = 0, jitter = 0, last_sender_report = 0, delay_since_sender_report = 0;
};

// `body` is whole words of four bytes.
std::string rtcp_packet(RtcpType, uint8_t format, uint32_t own_ssrc, std::string_view body);

std::string build_sender_report(const SenderReport&, uint32_t packets, uint32_t bytes);  // sent so far
std::string build_nack(uint32_t own_ssrc, uint32_t ssrc, std::span<const uint16_t> ascending);
std::string build_picture_loss(uint32_t own_ssrc, uint32_t ssrc);
std::string build_receiver_report(uint32_t own_ssrc, std::span<const ReportBlock>);

}
