#include "net/websocket_frames.h"

#include <algorithm>

#include <unistd.h>

namespace net {
namespace {

constexpr uint64_t LONGEST_PAYLOAD = uint64_t(64) << 20;
constexpr size_t LONGEST_CONTROL = 125;
constexpr uint8_t LAST = 0x80, MASKED = 0x80, RESERVED = 0x70, TWO_BYTES = 126, EIGHT_BYTES = 127;

bool is_known(uint8_t opcode) {
  return opcode <= uint8_t(Opcode::Binary) || (opcode >= uint8_t(Opcode::Close) && opcode <= uint8_t(Opcode::Pong));
}

void mask(char* payload, size_t size, const char* key) {
  for (size_t i = 0; i < size; ++i) payload[i] ^= key[i % 4];
}

uint64_t big_endian(std::string_view bytes) {
  uint64_t number = 0;
  for (const char byte : bytes) number = number << 8 | uint8_t(byte);
  return number;
}

void append_big_endian(std::string& to, uint64_t number, int bytes) {
  while (bytes-- > 0) to += char(number >> (8 * bytes));
}

}

FrameState take_frame(std::string_view received, size_t& place, bool masked, Frame& frame, size_t longest_payload) {
  std::string_view left = received.substr(place);
  if (left.size() < 2) return FrameState::Incomplete;
  const uint8_t first = left[0], second = left[1];
  const uint8_t opcode = first & 0x0F, short_size = second & 0x7F;
  const bool is_control = opcode >= uint8_t(Opcode::Close);
  if ((first & RESERVED) || !is_known(opcode) || bool(second & MASKED) != masked) return FrameState::Broken;
  if (is_control && (!(first & LAST) || short_size > LONGEST_CONTROL)) return FrameState::Broken;

  const size_t size_bytes = short_size == TWO_BYTES ? 2 : short_size == EIGHT_BYTES ? 8 : 0;
  const size_t head = 2 + size_bytes + (masked ? 4 : 0);
  if (left.size() < head) return FrameState::Incomplete;
  const uint64_t size = size_bytes ? big_endian(left.substr(2, size_bytes)) : short_size;
  if (size > std::min<uint64_t>(longest_payload, LONGEST_PAYLOAD)) return FrameState::Broken;
  if (left.size() - head < size) return FrameState::Incomplete;

  frame = {Opcode(opcode), bool(first & LAST), std::string(left.substr(head, size))};
  if (masked) mask(frame.payload.data(), size, left.data() + head - 4);
  place += head + size;
  return FrameState::Whole;
}

std::string make_frame(Opcode opcode, std::string_view payload, bool masked) {
  std::string frame(1, char(LAST | uint8_t(opcode)));
  const uint8_t mask_bit = masked ? MASKED : 0;
  if (payload.size() < TWO_BYTES) {
    frame += char(mask_bit | payload.size());
  } else {
    const bool is_short = payload.size() <= UINT16_MAX;
    frame += char(mask_bit | (is_short ? TWO_BYTES : EIGHT_BYTES));
    append_big_endian(frame, payload.size(), is_short ? 2 : 8);
  }
  char key[4]{};
  if (masked) {
    (void)::getentropy(key, sizeof key);  // never fails for so few bytes
    frame.append(key, sizeof key);
  }
  const size_t head = frame.size();
  frame += payload;
  if (masked) mask(frame.data() + head, payload.size(), key);
  return frame;
}

}
