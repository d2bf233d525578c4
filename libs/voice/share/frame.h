#pragma once

#include <cstdint>
#include <vector>

#include "base/result.h"
#include "platform/capture/stream.h"

namespace voice::share {

using capture::Size;

struct CapturedFrame {
  Size size;
  std::vector<uint8_t> pixels;  // blue, green, red and a byte without meaning; no padding
};

// Copies the picture, with its pointer, into a frame whose memory is used again. False: this one is cut or damaged, the
// next may be whole. An error: none of that size will do.
Result<bool> deliver_frame(const capture::RawPicture&, CapturedFrame&);

}
