#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "base/result.h"

// H.264 as encoders write it: NAL units, each behind a start code 00 00 01 or 00 00 00 01.
namespace voice::video {

constexpr size_t MOST_FRAME_BYTES = (2 << 20) + (64 << 10);  // an encoded frame with room for end-to-end encryption
constexpr size_t MOST_UNITS = 2048;

enum UnitType : uint8_t { KEY_SLICE = 5, SPS = 7, LAST_PLAIN_UNIT = 23, STAP_A = 24, FU_A = 28 };

inline uint8_t unit_type(std::string_view unit) {
  return unit[0] & 0x1F;
}

// The units without their start codes; none is empty.
Result<std::vector<std::string_view>> split_annex_b(std::string_view frame);

Result<void> validate_annex_b_frame(std::string_view frame);  // what a hardware encoder gave
bool is_h264_keyframe(std::string_view frame);

}
