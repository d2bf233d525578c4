/*
 * Defines how an encrypted frame is laid out, for writing and for parsing. SplitFrame holds the
 * clear and the other bytes in two buffers, with ranges that tell where the clear ones belong in
 * the body; reconstruct_frame merges them again for both directions.
 */
#include "voice/e2ee/frame.h"

#include "voice/mls/crypto.h"

namespace voice::e2ee {
namespace {

constexpr std::string_view MARKER_BYTES = "\xFA\xFA";
constexpr size_t ENDING = 1 + MARKER_BYTES.size();  // the trailer's size, and the marker
// The trailer's size is stored in a single byte.
constexpr size_t LONGEST_TRAILER = 255;

}

void SplitFrame::clear() {
  unencrypted.clear();
  encrypted.clear();
  ranges.clear();
}

// Offsets count the bytes of both buffers, so pieces must be added in body order. Clear pieces
// that touch become one range, which shortens the trailer: 4 bytes and then 2 at the start give
// {0, 6}.
void SplitFrame::add_unencrypted(std::string_view bytes) {
  const size_t offset = unencrypted.size() + encrypted.size();
  if (ranges.empty() || ranges.back().offset + ranges.back().size != offset) ranges.push_back({offset, 0});
  ranges.back().size += bytes.size();
  unencrypted += bytes;
}

std::string reconstruct_frame(const SplitFrame& split, std::string_view other) {
  std::string body;
  body.reserve(split.unencrypted.size() + other.size() + LONGEST_TRAILER);
  std::string_view clear = split.unencrypted;
  for (const auto [offset, size] : split.ranges) {
    // Ranges must ascend without overlap, or this would wrap. With {0, 4} and {10, 2}, the second
    // gap takes 6 bytes of `other`.
    const size_t gap = offset - body.size();
    body.append(other.substr(0, gap)).append(clear.substr(0, size));
    other.remove_prefix(gap);
    clear.remove_prefix(size);
  }
  body += other;
  return body;
}

std::optional<std::string> write_frame(const SplitFrame& split, std::string_view sealed, uint32_t nonce) {
  // The tag follows the last encrypted byte, and so comes to stand behind the body.
  std::string frame = reconstruct_frame(split, sealed);
  const size_t body_size = frame.size() - FRAME_TAG_SIZE;
  append_leb128(frame, nonce);
  for (const auto [offset, size] : split.ranges) {
    append_leb128(frame, offset);
    append_leb128(frame, size);
  }
  // Counts from the tag to the marker: nonce 5 and the range {0, 10} make 8 + 1 + 2 + 3 = 14.
  const size_t trailer_size = frame.size() - body_size + ENDING;
  if (trailer_size > LONGEST_TRAILER) return {};
  frame += char(trailer_size);
  frame += MARKER_BYTES;
  return frame;
}

std::optional<uint32_t> parse_frame(std::string_view frame, SplitFrame& split) {
  if (frame.size() < FRAME_TAG_SIZE + ENDING || !frame.ends_with(MARKER_BYTES)) return {};
  const size_t trailer_size = uint8_t(frame[frame.size() - ENDING]);
  if (trailer_size < FRAME_TAG_SIZE + ENDING || trailer_size > frame.size()) return {};
  const size_t body_size = frame.size() - trailer_size;
  std::string_view numbers = frame.substr(body_size + FRAME_TAG_SIZE, trailer_size - FRAME_TAG_SIZE - ENDING);
  const auto nonce = take_leb128(numbers);
  if (!nonce || *nonce > UINT32_MAX) return {};

  split.clear();
  size_t done = 0;
  while (!numbers.empty()) {
    const auto offset = take_leb128(numbers), size = take_leb128(numbers);
    // Ranges must ascend and stay inside the body, as reconstruct_frame relies on it. Subtracting
    // avoids a sum that could overflow. After a failure `split` may be half filled.
    if (!offset || !size || *offset < done || *offset > body_size || *size > body_size - *offset) return {};
    split.add_encrypted(frame.substr(done, *offset - done));
    split.add_unencrypted(frame.substr(*offset, *size));
    done = *offset + *size;
  }
  split.add_encrypted(frame.substr(done, body_size + FRAME_TAG_SIZE - done));
  return uint32_t(*nonce);
}

// Zeros come first, then the number with its lowest byte in front: 0x01020304 ends in 04 03 02 01.
std::string cipher_nonce(uint32_t nonce) {
  std::string bytes(mls::NONCE_SIZE - sizeof nonce, 0);
  for (int shift = 0; shift < 32; shift += 8) bytes += char(nonce >> shift);
  return bytes;
}

// Writes seven bits a byte, lowest first, with the top bit set on all but the last: 300 becomes AC
// 02.
void append_leb128(std::string& bytes, uint64_t value) {
  for (; value >= 0x80; value >>= 7) bytes += char(value | 0x80);
  bytes += char(value);
}

std::optional<uint64_t> take_leb128(std::string_view& bytes) {
  uint64_t value = 0;
  for (int shift = 0; shift < 64 && !bytes.empty(); shift += 7) {
    const uint8_t byte = bytes.front();
    bytes.remove_prefix(1);
    // The tenth byte has room for one bit only; more would overflow 64 bits.
    if (shift == 63 && byte > 1) break;
    value |= uint64_t(byte & 0x7F) << shift;
    if (byte < 0x80) return value;
  }
  return {};
}

}
