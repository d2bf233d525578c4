#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

// The sequence parameter set of H.264 (clause 7.3.2.1 and annex E of the standard).
namespace voice::video {

// Makes every SPS of the frame say that pictures are never reordered, so that a decoder shows each at once instead of
// holding several back. A frame that says so already, or has no SPS, comes back as it is.
Result<std::string> rewrite_h264_sps(std::string frame);

struct CodedSize {
  uint64_t width = 0, height = 0;  // in pixels, before cropping
  uint32_t reference_frames = 0;   // that many pictures of that size are kept
};
std::optional<CodedSize> coded_size(std::string_view sps_unit);

}
