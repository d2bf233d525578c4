#include "voice/video/rtp/packets.h"

#include <algorithm>
#include <utility>

#include "voice/video/annex_b.h"

namespace voice::video {
namespace {

constexpr size_t MOST_PAYLOAD = 1166, MOST_PACKETS = 2048;
constexpr size_t FRAGMENT_HEADER = 2;
constexpr uint8_t FIRST_FRAGMENT = 0x80, LAST_FRAGMENT = 0x40, PRIORITY_BITS = 0xE0;

void add_fragments(std::vector<Packet>& packets, std::string_view unit, uint32_t timestamp) {
  constexpr size_t STEP = MOST_PAYLOAD - FRAGMENT_HEADER;
  for (size_t at = 1; at < unit.size(); at += STEP) {
    const uint8_t ends = (at == 1 ? FIRST_FRAGMENT : 0) | (at + STEP >= unit.size() ? LAST_FRAGMENT : 0);
    std::string payload{char((unit[0] & PRIORITY_BITS) | FU_A), char(unit_type(unit) | ends)};
    payload += unit.substr(at, STEP);
    packets.push_back({.timestamp = timestamp, .payload = std::move(payload)});
  }
}

}

Result<std::vector<Packet>> packetize_h264_frame(std::string_view frame, uint32_t timestamp) {
  if (frame.size() > MOST_FRAME_BYTES) return std::unexpected(base::Error{"DAVE H264 frame exceeds the sharing limit"});
  const auto units = split_annex_b(frame);
  if (!units) return std::unexpected(units.error());
  std::vector<Packet> packets;
  for (const std::string_view unit : *units) {
    if (unit.size() <= MOST_PAYLOAD)
      packets.push_back({.timestamp = timestamp, .payload = std::string(unit)});
    else
      add_fragments(packets, unit, timestamp);
  }
  if (packets.size() > MOST_PACKETS) return std::unexpected(base::Error{"H264 frame exceeds fragment limit"});
  packets.back().marker = true;
  return packets;
}

std::optional<std::string> Depacketizer::take(const Packet& packet) {
  if (packet.payload.empty()) return {};  // padding: it only uses up a number
  if (timestamp_ && *timestamp_ != packet.timestamp) break_off();
  timestamp_ = packet.timestamp;
  is_broken_ = is_broken_ || !append(packet.payload);
  has_lost_ |= is_broken_;
  if (!packet.marker) return {};

  if (is_broken_ || is_in_fragment_ || frame_.empty()) {
    break_off();
    return {};
  }
  std::string frame = std::move(frame_);
  start_frame();
  return frame;
}

void Depacketizer::break_off() {
  has_lost_ = true;
  start_frame();
}

bool Depacketizer::take_loss() {
  return std::exchange(has_lost_, false);
}

bool Depacketizer::append(std::string_view payload) {
  const uint8_t type = unit_type(payload);
  if (type == FU_A) return append_fragment(payload);
  if (is_in_fragment_) return false;
  if (type == STAP_A) return append_aggregate(payload.substr(1));
  return type >= 1 && type <= LAST_PLAIN_UNIT && append_unit(payload);
}

bool Depacketizer::append_unit(std::string_view unit) {
  return append_bytes({"\0\0\0\1", 4}) && append_bytes(unit);
}

bool Depacketizer::append_aggregate(std::string_view units) {
  while (units.size() >= 2) {
    const size_t size = uint8_t(units[0]) << 8 | uint8_t(units[1]);
    units.remove_prefix(2);
    if (size == 0 || size > units.size() || !append_unit(units.substr(0, size))) return false;
    units.remove_prefix(size);
  }
  return units.empty();
}

bool Depacketizer::append_fragment(std::string_view payload) {
  if (payload.size() < FRAGMENT_HEADER) return false;
  const bool is_first = payload[1] & FIRST_FRAGMENT;
  if (is_first == is_in_fragment_) return false;
  is_in_fragment_ = !(payload[1] & LAST_FRAGMENT);
  const char unit_header = (payload[0] & PRIORITY_BITS) | unit_type(payload.substr(1));
  return (!is_first || append_unit({&unit_header, 1})) && append_bytes(payload.substr(FRAGMENT_HEADER));
}

bool Depacketizer::append_bytes(std::string_view bytes) {
  if (frame_.size() + bytes.size() > MOST_FRAME_BYTES) return false;
  frame_ += bytes;
  return true;
}

void Depacketizer::start_frame() {
  std::string().swap(frame_);  // a broken frame may have been huge
  timestamp_.reset();
  is_in_fragment_ = is_broken_ = false;
}

}
