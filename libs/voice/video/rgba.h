#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "base/result.h"

namespace voice::video {

struct Plane {
  std::span<const uint8_t> bytes;
  size_t stride = 0;
};

// Borrowed from a decoder. BT.601 in the limited range, with one sample of colour for 2 x 2 pixels.
struct DecodedPicture {
  uint32_t width = 0, height = 0;
  Plane y, u, v;
  bool is_nv12 = false;  // then `u` holds U and V in turns, and `v` is not used
};

Result<void> validate_decoded_picture(const DecodedPicture&);

// At the picture's size or smaller.
Result<void> convert_picture_to_rgba(const DecodedPicture&, uint32_t width, uint32_t height, std::span<uint8_t> rgba);

}
