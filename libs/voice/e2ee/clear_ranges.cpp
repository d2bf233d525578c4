/*
 * Sorts a frame's bytes into those that stay readable and those to be encrypted, by the rules of
 * its codec. H.264 and H.265 are cut at start codes, VP8 after a header of fixed size, and AV1
 * unit by unit; whatever has no splitter, or fails in the VP8 or AV1 one, is encrypted whole. Once
 * the frame is sealed, a second check looks for start codes that the ciphertext has formed by
 * chance.
 */
#include "voice/e2ee/clear_ranges.h"

#include <algorithm>
#include <cstring>

namespace voice::e2ee {
namespace {

using namespace std::string_view_literals;

// The `sv` suffix keeps the zero bytes, at which a plain C string would end.
constexpr auto START_CODE = "\0\0\1"sv, LONG_START_CODE = "\0\0\0\1"sv;
constexpr size_t NONE = std::string_view::npos;
constexpr size_t VP8_KEY_HEADER = 10, H264_HEADER = 1, H265_HEADER = 2;

size_t find_start_code(std::string_view bytes) {
  // The data of an empty view may be null, which memmem must not get. The short code also matches
  // inside a long one, one byte after its beginning.
  const void* found =
      bytes.empty() ? nullptr : memmem(bytes.data(), bytes.size(), START_CODE.data(), START_CODE.size());
  return found ? static_cast<const char*>(found) - bytes.data() : NONE;
}

// The bytes that hold a slice header's first three numbers, the last of which names the picture parameter set.
size_t bytes_covering_pps_id(std::string_view slice) {
  constexpr size_t MOST_ZEROS = 31;
  size_t bit = 0, zeros = 0;
  for (int numbers = 0; numbers < 3 && bit < 8 * slice.size();) {
    const size_t byte = bit / 8;
    // A 3 after two zero bytes was inserted by the encoder and holds no bits of the numbers;
    // `zeros` keeps its count across it.
    if (bit % 8 == 0 && byte >= 2 && slice.substr(byte - 2, 3) == "\0\0\3"sv) {
      bit += 8;  // emulation prevention
    } else if (uint8_t(slice[byte]) & (0x80 >> bit % 8)) {
      // These are Exp-Golomb numbers: n zeros, a one, then n more bits. For 00101 two zeros are
      // counted, and at the one the position moves on by 3, past the whole number.
      bit += 1 + std::exchange(zeros, 0);
      ++numbers;
    } else {
      ++bit;
      if (++zeros > MOST_ZEROS) return 0;
    }
  }
  // `bit` now stands behind the last number read: 3 bits need 1 byte, while exactly 8 bits give 2.
  return bit / 8 + 1;
}

size_t clear_size_of_unit(Codec codec, std::string_view unit) {
  // This bit is set for types 32 and up, such as parameter sets, which stay clear entirely.
  // Picture data keeps only its header clear. The unit must not be empty.
  if (codec == Codec::H265) return unit[0] & 0x40 ? unit.size() : H265_HEADER;
  const int type = unit[0] & 0x1F;
  // Types 1 and 5 are slices of ordinary and of IDR pictures. Other units, such as the parameter
  // sets 7 and 8, stay clear entirely.
  const bool is_slice = type == 1 || type == 5;
  return is_slice ? H264_HEADER + bytes_covering_pps_id(unit.substr(H264_HEADER)) : unit.size();
}

bool split_units(Codec codec, std::string_view rest, SplitFrame& split) {
  // A unit has two bytes at least: a start code nearer to the end begins none.
  for (size_t start = find_start_code(rest); start != NONE && start + START_CODE.size() + 1 < rest.size();) {
    rest.remove_prefix(start + START_CODE.size());
    // The loop's condition leaves two bytes or more here, so the subtraction can't wrap.
    start = find_start_code(rest.substr(0, rest.size() - 1));
    // A zero before the short code belongs to a long code, not to this unit. Without a next code
    // `start` stays NONE, and the unit takes all the rest.
    const bool is_long = start != NONE && start > 0 && rest[start - 1] == 0;
    const std::string_view unit = rest.substr(0, start - is_long);
    if (unit.empty()) return false;
    const size_t clear = clear_size_of_unit(codec, unit);
    // A slice that is all header is counted one byte too long.
    if (clear > unit.size() + 1) return false;
    split.add_unencrypted(LONG_START_CODE);
    split.add_unencrypted(unit.substr(0, clear));
    // `clear` may be one more than the unit's size, where substr would throw.
    if (clear < unit.size()) split.add_encrypted(unit.substr(clear));
  }
  return !split.ranges.empty();
}

bool split_vp8(std::string_view frame, SplitFrame& split) {
  // The lowest bit is 0 in a key frame, whose header also holds the picture's dimensions. An empty
  // frame counts as one and so fails the size check.
  const size_t clear = !frame.empty() && frame[0] & 1 ? 1 : VP8_KEY_HEADER;
  if (frame.size() < clear) return false;
  split.add_unencrypted(frame.substr(0, clear));
  split.add_encrypted(frame.substr(clear));
  return true;
}

bool split_av1(std::string_view rest, SplitFrame& split) {
  constexpr uint8_t HAS_EXTENSION = 0x04, HAS_SIZE = 0x02;
  constexpr int TEMPORAL_DELIMITER = 2, TILE_LIST = 8, PADDING = 15;
  while (!rest.empty()) {
    std::string header(rest.substr(0, rest[0] & HAS_EXTENSION ? 2 : 1));
    rest.remove_prefix(header.size());
    if (rest.empty()) return false;
    const auto size = header[0] & HAS_SIZE ? take_leb128(rest) : rest.size();
    if (!size || *size > rest.size()) return false;
    const std::string_view payload = rest.substr(0, *size);
    rest.remove_prefix(*size);
    const int type = header[0] >> 3 & 0x0F;
    // These units are left out of the frame: a temporal delimiter 12 00, for example, has type
    // 0x12 >> 3 = 2.
    if (type == TEMPORAL_DELIMITER || type == TILE_LIST || type == PADDING) continue;
    // The last unit has no size, so that it takes in the trailer.
    if (rest.empty())
      header[0] &= ~HAS_SIZE;
    else
      append_leb128(header, *size);
    split.add_unencrypted(header);
    split.add_encrypted(payload);
  }
  return true;
}

}

bool split_frame(Codec codec, std::string_view frame, SplitFrame& split) {
  split.clear();
  if (codec == Codec::H264 && frame.size() >= START_CODE.size() + H264_HEADER) return split_units(codec, frame, split);
  if (codec == Codec::H265 && frame.size() >= START_CODE.size() + H265_HEADER) return split_units(codec, frame, split);
  if (codec == Codec::Vp8 && split_vp8(frame, split)) return true;
  if (codec == Codec::Av1 && split_av1(frame, split)) return true;
  // A splitter that failed halfway has left ranges behind, which must not stay clear now.
  split.clear();
  split.add_encrypted(frame);
  return true;
}

bool is_encrypted_frame_valid(Codec codec, const SplitFrame& split, std::string_view frame) {
  if (codec != Codec::H264 && codec != Codec::H265) return true;
  // A start code may reach two bytes into the clear on either side.
  constexpr size_t OVERLAP = START_CODE.size() - 1;
  const auto is_clean = [&](size_t begin, size_t end) {
    // Stretches are searched with two bytes more on each side: one from 20 to 50 is searched from
    // 18 to 52. The minimum keeps `from` from wrapping at the frame's start.
    const size_t from = begin - std::min(begin, OVERLAP);
    return begin == end || find_start_code(frame.substr(from, end + OVERLAP - from)) == NONE;
  };
  size_t begin = 0;
  for (const auto [offset, size] : split.ranges) {
    if (!is_clean(begin, offset)) return false;
    begin = offset + size;
  }
  // The last stretch reaches to the end of the frame, so the tag and the trailer are searched too.
  return is_clean(begin, frame.size());
}

}
