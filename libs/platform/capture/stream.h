#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "base/result.h"

// Moving pictures from a screen, a window or a camera, in the system's own format.
namespace capture {

struct Size {
  uint32_t width = 0, height = 0;
  bool operator==(const Size&) const = default;
};

// The fourth byte of Bgrx and Rgbx has no meaning. The YUV layouts are BT.601 in the limited range.
enum class Layout { Bgrx, Rgbx, Bgr, Yuy2, Nv12, I420, Mjpeg };

struct Pointer {
  int x = 0, y = 0;  // of its top left corner in the picture; it may be partly outside
  Size size;
  std::vector<uint32_t> argb;  // premultiplied
};

// Valid only during the call that provides it. Not checked: there may be fewer `bytes` than the size needs.
struct RawPicture {
  Layout layout = Layout::Bgrx;
  Size size;
  size_t stride = 0;  // of the first plane; 0: no padding
  std::span<const uint8_t> bytes;
  const Pointer* pointer = nullptr;  // isn't in the picture yet, so draw it; null: none
};

// For one thread at a time.
class Stream {
 public:
  using Take = std::function<void(const RawPicture&)>;

  virtual ~Stream() = default;

  virtual Size size() = 0;  // when it was opened; the pictures of a window may change their size

  // Hands over the newest picture, if there is one since the last call or one comes in time. A caller that asks rarely
  // still gets the latest state, and doesn't pay for the pictures in between. An error, for the log: the source is
  // gone.
  virtual Result<void> next(std::chrono::milliseconds patience, const Take&) = 0;
};

}
