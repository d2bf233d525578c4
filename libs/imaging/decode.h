#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"

// PNG, JPEG, GIF, WebP and BMP, told apart by their first bytes. Files come from anybody: what is damaged, or would
// take too much memory, is refused with a text.
namespace imaging {

enum class Format : uint8_t { Unknown, Png, Jpeg, Gif, WebP, Bmp };
Format format_of(std::string_view file);

struct Size {
  uint32_t width = 0, height = 0;
  size_t pixels() const { return size_t(width) * height; }
};
Result<Size> size_of(std::string_view file);  // by its first bytes, as the picture is looked at
bool is_too_big(std::string_view file);       // nothing is wrong with it but its size

bool is_progressive_jpeg(std::string_view file);  // decoding it takes a second copy of the picture

// Of an animation, the first picture is decoded.
Result<Picture> decode(std::string_view file);

// Into memory of the caller's, all zeros, with four bytes for each pixel that size_of tells.
Result<void> decode_into(std::string_view file, std::span<uint8_t> rgba);

struct Frame {
  const Picture* picture = nullptr;  // the whole of it, until the next frame is read
  uint32_t milliseconds = 0;         // as the file says, 0 too
};

class Animation {
 public:
  virtual ~Animation() = default;
  virtual Result<std::optional<Frame>> next() = 0;  // none: that was the last

  std::optional<uint32_t> frame_count;  // unless the file doesn't tell
};

// GIF, APNG and WebP; a still one of these has one frame. The file must stay until the end.
Result<std::unique_ptr<Animation>> open_animation(std::string_view file);
bool is_animated_png(std::string_view file);

}
