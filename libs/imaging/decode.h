#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"

// PNG, JPEG, GIF, WebP and BMP, told apart by their first bytes. Files come from anybody: damaged ones, and those that
// would take too much memory, are refused with an error text.
namespace imaging {

enum class Format : uint8_t { Unknown, Png, Jpeg, Gif, WebP, Bmp };
Format format_of(std::string_view file);

struct Size {
  uint32_t width = 0, height = 0;
  size_t pixels() const { return size_t(width) * height; }
};
Result<Size> size_of(std::string_view file);  // found in its first bytes; width and height as the picture is displayed
bool is_too_big(std::string_view file);       // true if its size is the only thing wrong with it

bool is_progressive_jpeg(std::string_view file);  // decoding it takes a second copy of the picture

// Of an animation, only the first picture is decoded.
Result<Picture> decode(std::string_view file);

// Writes into the caller's memory, which must be all zeros and have four bytes for each pixel of size_of().
Result<void> decode_into(std::string_view file, std::span<uint8_t> rgba);

struct Frame {
  const Picture* picture = nullptr;  // the whole picture, valid until the next frame is read
  uint32_t milliseconds = 0;         // as the file says, so it may be 0
};

class Animation {
 public:
  virtual ~Animation() = default;
  virtual Result<std::optional<Frame>> next() = 0;  // none: that was the last

  std::optional<uint32_t> frame_count;  // none: the file doesn't say
};

// GIF, APNG and WebP; a still picture has one frame. `file` must outlive the animation.
Result<std::unique_ptr<Animation>> open_animation(std::string_view file);
bool is_animated_png(std::string_view file);

}
