#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "drawcore/textures.h"

// Keeps the frames of an animation in little memory: brightness in full size, colour in half the size, and of each
// frame only the difference from the one before, packed.
namespace video {

struct YuvFrame {
  uint32_t width = 0, height = 0;
  std::vector<uint8_t> planes;  // brightness, two of colour, and alpha unless the frame is opaque
};
YuvFrame encode_yuv_frame(const drawcore::RgbaImage&);
std::shared_ptr<const drawcore::RgbaImage> decode_yuv_frame(const YuvFrame&);

struct StoredFrame {
  uint32_t width = 0, height = 0, size = 0;  // size: of the unpacked planes
  bool delta = false;
  std::string packed;
};
bool fit_together(const std::vector<StoredFrame>&);  // whether a store can show them

class FrameWriter {
 public:
  void push(YuvFrame);
  std::vector<StoredFrame> take();  // and starts again
  size_t size() const { return frames_.size(); }
  size_t byte_size() const { return bytes_; }

 private:
  std::vector<StoredFrame> frames_;
  YuvFrame previous_;
  size_t bytes_ = 0;
};

// Any thread may call.
class FrameStore {
 public:
  explicit FrameStore(std::vector<StoredFrame> frames) : frames_(std::move(frames)) {}

  size_t size() const { return frames_.size(); }
  const std::vector<StoredFrame>& frames() const { return frames_; }
  drawcore::PixelSize first_size() const { return {frames_.front().width, frames_.front().height}; }
  size_t byte_size() const;
  std::shared_ptr<const drawcore::RgbaImage> frame(size_t number);
  std::vector<StoredFrame> every(size_t step);  // frames 0, step, 2 · step …

 private:
  const YuvFrame& unpack(size_t number);

  const std::vector<StoredFrame> frames_;
  mutable std::mutex mutex_;
  YuvFrame latest_;  // unpacked last; the next one is unpacked from it
  std::optional<size_t> latest_number_;
};

}
