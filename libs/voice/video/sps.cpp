#include "voice/video/sps.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "voice/video/annex_b.h"
#include "voice/video/source.h"

namespace voice::video {
namespace {

constexpr size_t MOST_SPS_BYTES = 4096;
constexpr uint32_t PLAIN_PROFILES[] = {66, 77, 88};
constexpr uint32_t HIGH_PROFILES[] = {100, 110, 122, 244, 44, 83, 86, 118, 128, 138, 139, 134, 135};

using Bits = std::vector<bool>;

// A read that fails returns 0 and clears `is_good`, so that the functions below read like the standard's tables.
struct BitReader {
  const Bits& bits;
  size_t position = 0;
  bool is_good = true;

  uint32_t read(int count) {
    if (bits.size() - position < size_t(count)) is_good = false;
    uint32_t value = 0;
    while (is_good && count--) value = value << 1 | bits[position++];
    return value;
  }
  bool flag() { return read(1); }

  uint32_t ue(uint32_t most = UINT32_MAX) {
    int zeros = 0;
    while (is_good && !flag()) is_good &= ++zeros < 32;
    const uint32_t value = is_good ? (1u << zeros) - 1 + read(zeros) : 0;
    is_good &= value <= most;
    return is_good ? value : 0;
  }
  int64_t se() {
    const int64_t code = ue();
    return code % 2 ? (code + 1) / 2 : -code / 2;
  }
  void skip_ue(uint32_t count) {
    while (count--) ue();
  }
};

void append(Bits& bits, uint32_t value, int count) {
  while (count--) bits.push_back(value >> count & 1);
}

void write_ue(Bits& bits, uint32_t value) {
  append(bits, value + 1, 2 * std::bit_width(value + 1) - 1);
}

// The bits of the unit's payload before its stop bit, without the bytes that prevent start codes.
std::optional<Bits> unpack(std::string_view unit) {
  const std::string_view payload = unit.substr(1);
  if (payload.size() > MOST_SPS_BYTES) return {};
  Bits bits;
  int zeros = 0;
  for (size_t at = 0; at < payload.size(); ++at) {
    const uint8_t byte = payload[at];
    const bool is_escape = zeros >= 2 && byte == 3;
    if (is_escape && (at + 1 == payload.size() || uint8_t(payload[at + 1]) > 3)) return {};
    if (!is_escape) append(bits, byte, 8);
    zeros = byte == 0 ? zeros + 1 : 0;
  }
  while (!bits.empty() && !bits.back()) bits.pop_back();
  if (bits.empty()) return {};
  bits.pop_back();
  return bits;
}

std::string pack(char header, Bits bits) {
  bits.push_back(true);
  bits.resize((bits.size() + 7) / 8 * 8);
  std::string unit{header};
  int zeros = 0;
  for (BitReader reader{bits}; reader.position < bits.size();) {
    const uint8_t byte = reader.read(8);
    if (zeros == 2 && byte <= 3) {
      unit += '\3';
      zeros = 0;
    }
    unit += char(byte);
    zeros = byte == 0 ? zeros + 1 : 0;
  }
  return unit;
}

void skip_scaling_list(BitReader& in, int entries) {
  for (int64_t scale = 8; entries-- && scale != 0;) scale = (scale + in.se()) & 0xFF;
}

void skip_high_profile_fields(BitReader& in) {
  const bool is_444 = in.ue(3) == 3;
  if (is_444) in.flag();  // separate colour planes
  in.ue(6);               // bit depth of luma
  in.ue(6);               // and of chroma
  in.flag();              // transform bypass
  if (!in.flag()) return;
  for (int list = 0; list < (is_444 ? 12 : 8); ++list)
    if (in.flag()) skip_scaling_list(in, list < 6 ? 16 : 64);
}

void skip_picture_order(BitReader& in) {
  const uint32_t type = in.ue(2);
  if (type == 0) in.ue(12);
  if (type != 1) return;
  in.flag();
  in.skip_ue(2);
  in.skip_ue(in.ue(255));
}

// Reads up to the flag that says whether a VUI follows.
CodedSize read_sequence(BitReader& in) {
  const uint32_t profile = in.read(8);
  in.read(16);  // constraints and level
  in.ue(31);    // id
  if (std::ranges::count(HIGH_PROFILES, profile))
    skip_high_profile_fields(in);
  else if (!std::ranges::count(PLAIN_PROFILES, profile))
    in.is_good = false;
  in.ue(12);  // length of frame numbers
  skip_picture_order(in);
  CodedSize size{.reference_frames = in.ue(16)};
  in.flag();  // gaps allowed
  size.width = (in.ue() + 1ull) * 16;
  size.height = (in.ue() + 1ull) * 16;
  if (const bool has_fields = !in.flag(); has_fields) {
    in.flag();
    size.height *= 2;
  }
  in.flag();                     // direct 8x8 inference
  if (in.flag()) in.skip_ue(4);  // cropping
  return size;
}

bool skip_hrd_parameters(BitReader& in) {
  if (!in.flag()) return false;
  const uint32_t buffers = in.ue(31) + 1;
  in.read(8);
  for (uint32_t buffer = 0; buffer < buffers; ++buffer) {
    in.skip_ue(2);
    in.flag();
  }
  in.read(20);
  return true;
}

// Reads up to the flag that says whether a bitstream restriction follows.
void skip_vui(BitReader& in) {
  if (in.flag() && in.read(8) == 255) in.read(32);  // aspect ratio
  if (in.flag()) in.flag();                         // overscan
  if (in.flag()) {                                  // signal type
    in.read(4);
    if (in.flag()) in.read(24);
  }
  if (in.flag()) in.skip_ue(2);  // chroma location
  if (in.flag()) {               // timing
    in.read(32);
    in.read(32);
    in.flag();
  }
  const bool has_nal_hrd = skip_hrd_parameters(in), has_vcl_hrd = skip_hrd_parameters(in);
  if (has_nal_hrd || has_vcl_hrd) in.flag();  // low delay
  in.flag();                                  // picture structure
}

// The unit as it is to be sent; none: malformed.
std::optional<std::string> without_reordering(std::string_view unit) {
  auto bits = unpack(unit);
  if (!bits) return {};
  BitReader in{*bits};
  const uint32_t reference_frames = read_sequence(in).reference_frames;
  const bool has_vui = in.flag();
  if (has_vui) skip_vui(in);
  const bool has_restriction = has_vui && in.flag();
  if (has_restriction) {
    in.flag();
    in.skip_ue(4);
  }
  const size_t reordering_at = in.position;
  const uint32_t reordered = has_restriction ? in.ue() : 0, buffered = has_restriction ? in.ue() : 0;
  if (!in.is_good || in.position != bits->size()) return {};
  if (has_restriction && reordered == 0 && buffered <= reference_frames) return std::string(unit);

  bits->resize(reordering_at);
  if (!has_restriction) {
    bits->back() = true;                          // the flag of the VUI, or that of the restriction
    if (!has_vui) append(*bits, 0b000000001, 9);  // nothing but a restriction
    bits->push_back(true);                        // motion vectors may leave the picture
    for (const uint32_t standard_limit : {2, 1, 16, 16}) write_ue(*bits, standard_limit);
  }
  write_ue(*bits, 0);
  write_ue(*bits, reference_frames);
  return pack(unit[0], std::move(*bits));
}

}

Result<std::string> rewrite_h264_sps(std::string frame) {
  const auto invalid = [] { return std::unexpected(base::Error{"Invalid H264 sequence parameter set"}); };
  const auto units = split_annex_b(frame);
  if (!units || frame.size() > MOST_ENCODED_BYTES) return invalid();

  std::string rewritten;
  const char* copied = frame.data();
  for (const std::string_view unit : *units) {
    const bool has_forbidden_bit = unit[0] & 0x80;
    if (has_forbidden_bit || unit_type(unit) == 0 || unit_type(unit) > LAST_PLAIN_UNIT) return invalid();
    if (unit_type(unit) != SPS) continue;
    const auto sps = without_reordering(unit);
    if (!sps) return invalid();
    if (*sps == unit) continue;
    rewritten.append(copied, unit.data()).append(*sps);
    copied = unit.data() + unit.size();
  }
  if (rewritten.empty()) return frame;
  rewritten.append(frame, copied - frame.data());
  if (rewritten.size() > MOST_ENCODED_BYTES) return invalid();
  return rewritten;
}

std::optional<CodedSize> coded_size(std::string_view sps_unit) {
  const auto bits = unpack(sps_unit);
  if (!bits) return {};
  BitReader in{*bits};
  const CodedSize size = read_sequence(in);
  return in.is_good ? std::optional(size) : std::nullopt;
}

}
