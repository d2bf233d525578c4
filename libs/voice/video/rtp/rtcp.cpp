/*
 * Reads compound RTCP into feedback about one SSRC and writes the packets that go the other way.
 * Reading cuts the compound into packets, strips padding and passes each to the reader for its
 * type; these check sizes before they read and add to one shared RtcpFeedback. A single false
 * discards everything gathered so far. The builders assemble a body and leave the header to
 * rtcp_packet.
 */
#include "voice/video/rtp/rtcp.h"

#include <algorithm>

#include "voice/transport/wire.h"

namespace voice::video {
namespace {

constexpr size_t MOST_NACKS = 128, MOST_SENDER_REPORTS = 32;
constexpr size_t FEEDBACK_HEADER = 12, REPORT_BLOCK = 24;
// NACK and PICTURE_LOSS share a number because a format has meaning only within its packet type.
constexpr uint8_t NACK = 1, PICTURE_LOSS = 1, FULL_INTRA_REQUEST = 4, APPLICATION = 15;  // formats

uint8_t format_of(std::string_view packet) {
  // In reports these five bits hold the number of blocks instead.
  return read_u8(packet, 0) & 0x1F;
}

// The next packet, without its padding.
std::optional<std::string_view> take_packet(std::string_view& rest) {
  if (rest.size() < 4 || read_u8(rest, 0) >> 6 != 2 || read_u8(rest, 1) < 192 || read_u8(rest, 1) > 223) return {};
  // The length field counts words of four bytes, less one: 6 means 28 bytes.
  const size_t size = (read_u16(rest, 2) + 1) * 4;
  if (size > rest.size()) return {};
  const std::string_view packet = rest.substr(0, size);
  rest.remove_prefix(size);
  if (const bool is_padded = packet[0] & 0x20; !is_padded) return packet;
  const size_t padding = read_u8(packet, size - 1);
  // Only the last packet may be padded. The count includes its own byte, so it can't be 0, and it
  // must leave the four bytes of header.
  if (!rest.empty() || padding == 0 || padding > size - 4) return {};
  return packet.substr(0, size - padding);
}

bool read_report(std::string_view packet, uint32_t ssrc, RtcpFeedback& feedback) {
  const bool is_senders = read_u8(packet, 1) == SENDER_REPORT;
  // A sender report has 20 bytes of sender information before its blocks. Checking against the end
  // once covers all reads below, and bytes after the blocks are allowed.
  const size_t first = is_senders ? 28 : 8, end = first + format_of(packet) * REPORT_BLOCK;
  if (packet.size() < end) return false;
  if (is_senders && feedback.sender_reports.size() < MOST_SENDER_REPORTS)
    feedback.sender_reports.push_back({.ssrc = read_u32(packet, 4),
                                       .ntp = uint64_t{read_u32(packet, 8)} << 32 | read_u32(packet, 12),
                                       .rtp = read_u32(packet, 16)});
  for (size_t at = first; at < end; at += REPORT_BLOCK)
    if (read_u32(packet, at) == ssrc)
      feedback.fraction_lost = std::max(feedback.fraction_lost.value_or(0), read_u8(packet, at + 4));
  return true;
}

bool read_nack(std::string_view packet, uint32_t ssrc, std::vector<uint16_t>& sequences) {
  if (read_u32(packet, 8) == ssrc) {
    for (size_t at = FEEDBACK_HEADER; at < packet.size(); at += 4) {
      uint16_t sequence = read_u16(packet, at);
      // Bit 0 stands for the sequence itself and the mask follows from bit 1, 17 bits in all. FFFF
      // with mask 8001 gives 65535, 0 and 15, as the sequence wraps.
      for (uint32_t lost = read_u16(packet, at + 2) << 1 | 1; lost; lost >>= 1, ++sequence)
        if (lost & 1 && sequences.size() < MOST_NACKS && !std::ranges::count(sequences, sequence))
          sequences.push_back(sequence);
    }
  }
  // An entry is required even when the NACK concerns another SSRC.
  return packet.size() > FEEDBACK_HEADER;
}

bool read_remb(std::string_view packet, uint32_t ssrc, std::optional<uint32_t>& lowest) {
  if (packet.size() < 20 || packet.size() != 20 + 4 * size_t{read_u8(packet, 16)}) return false;
  // The field goes up to 63, which could push bits out of 64. At 32 an 18-bit mantissa still fits,
  // and unless it is zero the result is already too large for the check below.
  const int exponent = std::min(read_u8(packet, 17) >> 2, 32);
  const uint64_t bitrate = uint64_t{read_u32(packet, 16) & 0x3FFFF} << exponent;
  if (bitrate > UINT32_MAX) return false;
  for (size_t at = 20; at < packet.size(); at += 4)
    if (read_u32(packet, at) == ssrc) lowest = std::min<uint32_t>(lowest.value_or(UINT32_MAX), bitrate);
  return true;
}

bool read_packet(std::string_view packet, uint32_t ssrc, RtcpFeedback& feedback) {
  const uint8_t type = read_u8(packet, 1), format = format_of(packet);
  const bool is_whole_words = packet.size() % 4 == 0;
  if (type == SENDER_REPORT || type == RECEIVER_REPORT) return is_whole_words && read_report(packet, ssrc, feedback);
  // Other types, such as SDES, are skipped without being malformed.
  if (type != TRANSPORT_FEEDBACK && type != MEDIA_FEEDBACK) return true;
  // From here on the media SSRC at offset 8 can be read.
  if (!is_whole_words || packet.size() < FEEDBACK_HEADER) return false;
  if (type == TRANSPORT_FEEDBACK) return format != NACK || read_nack(packet, ssrc, feedback.nack_sequences);
  if (format == PICTURE_LOSS) {
    feedback.picture_loss |= read_u32(packet, 8) == ssrc;
    return packet.size() == FEEDBACK_HEADER;
  }
  if (format == FULL_INTRA_REQUEST) {
    // The SSRCs stand in the entries, so the one in the header is not consulted. Half an entry is
    // still a readable word here, and the size check then rejects it.
    for (size_t at = FEEDBACK_HEADER; at < packet.size(); at += 8)
      feedback.picture_loss |= read_u32(packet, at) == ssrc;
    return packet.size() % 8 == 4;
  }
  const bool is_remb = format == APPLICATION && packet.substr(FEEDBACK_HEADER).starts_with("REMB");
  return !is_remb || read_remb(packet, ssrc, feedback.remb_bitrate);
}

}

std::optional<RtcpFeedback> read_rtcp_feedback(std::string_view compound, uint32_t ssrc) {
  RtcpFeedback feedback;
  // Each packet taken is at least four bytes, so the loop ends. An empty compound gives empty
  // feedback.
  while (!compound.empty()) {
    const auto packet = take_packet(compound);
    if (!packet || !read_packet(*packet, ssrc, feedback)) return {};
  }
  return feedback;
}

std::string rtcp_packet(RtcpType type, uint8_t format, uint32_t own_ssrc, std::string_view body) {
  std::string packet{char(0x80 | format), char(type)};
  // The two header words less one leave 1 to add to the words of the body. The format must fit in
  // five bits.
  append_u16(packet, body.size() / 4 + 1);
  append_u32(packet, own_ssrc);
  return packet += body;
}

std::string build_sender_report(const SenderReport& report, uint32_t packets, uint32_t bytes) {
  std::string body;
  for (const uint32_t word : {uint32_t(report.ntp >> 32), uint32_t(report.ntp), report.rtp, packets, bytes})
    append_u32(body, word);
  return rtcp_packet(SENDER_REPORT, 0, report.ssrc, body);
}

std::string build_nack(uint32_t own_ssrc, uint32_t ssrc, std::span<const uint16_t> ascending) {
  std::string body;
  append_u32(body, ssrc);
  for (auto next = ascending.begin(); next != ascending.end();) {
    const uint16_t first = *next++;
    uint16_t following = 0;
    // Up to 16 followers share an entry. After 100, the numbers 101, 103 and 116 set bits 0, 2 and
    // 15, which is 8005; 117 would be bit 16 and opens a new entry. The 16-bit difference also
    // carries across the wrap.
    for (uint16_t bit; next != ascending.end() && (bit = *next - first - 1) < 16; ++next) following |= 1 << bit;
    append_u16(body, first);
    append_u16(body, following);
  }
  return rtcp_packet(TRANSPORT_FEEDBACK, NACK, own_ssrc, body);
}

std::string build_picture_loss(uint32_t own_ssrc, uint32_t ssrc) {
  std::string body;
  append_u32(body, ssrc);
  return rtcp_packet(MEDIA_FEEDBACK, PICTURE_LOSS, own_ssrc, body);
}

std::string build_receiver_report(uint32_t own_ssrc, std::span<const ReportBlock> blocks) {
  std::string body;
  for (const ReportBlock& block : blocks) {
    // The mask keeps the low 24 bits of a negative loss, so -1 is written as FFFFFF.
    const uint32_t loss = uint32_t{block.fraction_lost} << 24 | (block.lost & 0xFFFFFF);
    for (const uint32_t word : {block.ssrc, loss, block.highest_sequence, block.jitter, block.last_sender_report,
                                block.delay_since_sender_report})
      append_u32(body, word);
  }
  // The number of blocks goes into the five format bits, so there may be at most 31.
  return rtcp_packet(RECEIVER_REPORT, blocks.size(), own_ssrc, body);
}

}
