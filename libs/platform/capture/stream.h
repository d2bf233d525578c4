#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "base/result.h"

// Moving pictures from a screen, a window or a camera, as the system gives them.
namespace capture {

struct Size {
  uint32_t width = 0, height = 0;
  bool operator==(const Size&) const = default;
};

// The fourth byte of Bgrx and Rgbx means nothing. The YUV layouts are BT.601 in the limited range.
enum class Layout { Bgrx, Rgbx, Bgr, Yuy2, Nv12, I420, Mjpeg };

struct Pointer {
  int x = 0, y = 0;  // of its upper left corner in the picture; it may stick out
  Size size;
  std::vector<uint32_t> argb;  // premultiplied
};

// Borrowed, and not checked: `bytes` may be too few.
struct RawPicture {
  Layout layout = Layout::Bgrx;
  Size size;
  size_t stride = 0;  // of the first plane; 0: no padding
  std::span<const uint8_t> bytes;
  const Pointer* pointer = nullptr;  // still to be drawn
};

// For one thread at a time.
class Stream {
 public:
  using Take = std::function<void(const RawPicture&)>;

  virtual ~Stream() = default;

  virtual Size size() = 0;  // as it opened; a window's pictures change theirs

  // Hands over the newest picture, if there has been one since the last call or one comes in time. So whoever asks
  // seldom misses no change and pays for no picture in between. An error, for the log: the source is gone.
  virtual Result<void> next(std::chrono::milliseconds patience, const Take&) = 0;
};

}
