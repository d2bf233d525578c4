/*
 * Splits a compound RTCP datagram into Feedback records and builds the two reports that the server
 * sends. read_feedback() walks the compound by the length field of each packet and hands the
 * slices to read_packet(), which accepts a few exact shapes; one packet that doesn't fit voids the
 * whole compound. In the other direction, receiver_report() and remb() put their words together
 * and leave the header and length to packet().
 */
#include "voice/testing/voice_server/rtcp.h"

#include <algorithm>
#include <bit>

#include "voice/transport/wire.h"

namespace voice::testing::server {
namespace {

constexpr uint8_t SENDER_REPORT = 200, RECEIVER_REPORT = 201, TRANSPORT_FEEDBACK = 205, PAYLOAD_FEEDBACK = 206;
constexpr uint8_t NACK = 1, PICTURE_LOSS = 1, TRANSPORT_WIDE = 15, APPLICATION = 15;
constexpr size_t HEADER = 8, FEEDBACK_HEADER = 12, REPORT_BLOCK = 24, SENDER_REPORT_SIZE = 28;

std::string packet(uint8_t type, uint8_t format, std::initializer_list<uint32_t> words) {
  std::string bytes{char(0x80 | format), char(type)};
  // The length field counts words without the first, which is just what words holds.
  append_u16(bytes, uint16_t(words.size()));
  for (const uint32_t word : words) append_u32(bytes, word);
  return bytes;
}

// A status is the size of the packet's arrival time: 0 for one that is missing.
void append_statuses(std::vector<uint8_t>& statuses, uint16_t chunk) {
  // A run: 0x2005 stands for five packets of status 1.
  if (!(chunk & 0x8000)) {
    statuses.insert(statuses.end(), chunk & 0x1FFF, chunk >> 13);
    return;
  }
  // A vector of 14 one-bit or 7 two-bit statuses, the earliest packet in the highest bits.
  const int width = chunk & 0x4000 ? 2 : 1;
  for (int shift = 14 - width; shift >= 0; shift -= width) statuses.push_back(chunk >> shift & ((1 << width) - 1));
}

bool read_transport_wide(std::string_view body, std::vector<uint16_t>& received) {
  if (body.size() < 8) return false;
  const uint16_t first = read_u16(body, 0), count = read_u16(body, 2);
  std::vector<uint8_t> statuses;
  size_t at = 8;
  for (; statuses.size() < count; at += 2) {
    if (at + 2 > body.size()) return false;
    append_statuses(statuses, read_u16(body, at));
  }
  // The last chunk may hold more statuses than count, and the surplus is ignored. Sequences wrap
  // at 16 bits, so 65535 is followed by 0.
  for (uint16_t i = 0; i < count; ++i) {
    if (statuses[i] > 2) return false;
    if (statuses[i]) received.push_back(first + i);
    at += statuses[i];
  }
  // Chunks and arrival times have to fill the body but for padding to a multiple of four: one
  // chunk and three one-byte times end at 13, so the body must be 16 long.
  return (at + 3) / 4 * 4 == body.size();
}

std::optional<Feedback> read_packet(std::string_view bytes) {
  const uint8_t format = read_u8(bytes, 0) & 0x1F, type = read_u8(bytes, 1);
  Feedback feedback{.sender = read_u32(bytes, 4), .bytes = std::string(bytes)};
  if (type == RECEIVER_REPORT && bytes.size() == HEADER + format * REPORT_BLOCK) {
    for (size_t at = HEADER; at < bytes.size(); at += REPORT_BLOCK) feedback.about.push_back(read_u32(bytes, at));
    return feedback;
  }
  if (type == SENDER_REPORT && format == 0 && bytes.size() == SENDER_REPORT_SIZE) {
    feedback.kind = Feedback::SenderReport;
    return feedback;
  }
  if (bytes.size() < FEEDBACK_HEADER) return {};
  const std::string_view body = bytes.substr(FEEDBACK_HEADER);
  if (type == TRANSPORT_FEEDBACK && format == TRANSPORT_WIDE && read_transport_wide(body, feedback.received)) {
    feedback.kind = Feedback::TransportWide;
    return feedback;
  }
  const bool is_nack = type == TRANSPORT_FEEDBACK && format == NACK && !body.empty();
  if (!is_nack && !(type == PAYLOAD_FEEDBACK && format == PICTURE_LOSS && body.empty())) return {};
  feedback.kind = is_nack ? Feedback::Nack : Feedback::PictureLoss;
  feedback.about = {read_u32(bytes, HEADER)};
  return feedback;
}

}

std::optional<std::vector<Feedback>> read_feedback(std::string_view compound) {
  std::vector<Feedback> all;
  while (!compound.empty()) {
    if (compound.size() < HEADER || read_u8(compound, 0) >> 6 != 2) return {};
    // A length field of 7 gives 32 bytes. Zero gives 4, less than a header, and is refused.
    const size_t size = 4 * (read_u16(compound, 2) + 1);
    auto feedback = size >= HEADER && size <= compound.size() ? read_packet(compound.substr(0, size)) : std::nullopt;
    if (!feedback) return {};
    all.push_back(std::move(*feedback));
    compound.remove_prefix(size);
  }
  return all;
}

std::string receiver_report(uint32_t ssrc, uint8_t fraction_lost, uint32_t lost, uint32_t highest_sequence) {
  return packet(RECEIVER_REPORT, 1,
                {OWN_SSRC, ssrc, uint32_t(fraction_lost) << 24 | (lost & 0xFFFFFF), highest_sequence, 0, 0, 0});
}

std::string remb(uint32_t ssrc, uint32_t bitrate) {
  constexpr uint32_t NAME = 0x52454D42, ONE_SSRC = 1 << 24;  // "REMB"
  constexpr int MANTISSA_BITS = 18;
  // The bitrate keeps its top 18 bits: 1,000,000 is 20 bits wide, so the exponent is 2 and the
  // mantissa 250,000.
  const uint32_t exponent = std::max(int(std::bit_width(bitrate)) - MANTISSA_BITS, 0);
  return packet(PAYLOAD_FEEDBACK, APPLICATION,
                {OWN_SSRC, 0, NAME, ONE_SSRC | exponent << MANTISSA_BITS | bitrate >> exponent, ssrc});
}

}
