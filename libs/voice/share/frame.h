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

// Copies the picture, with the mouse pointer, into a frame whose memory is reused. False: this picture is cut or
// damaged, but the next may be whole. An error: no picture of that size can be used.
Result<bool> deliver_frame(const capture::RawPicture&, CapturedFrame&);

}
