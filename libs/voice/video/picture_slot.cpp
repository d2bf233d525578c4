#include "voice/video/picture_slot.h"

#include <algorithm>
#include <utility>

namespace voice::video {
namespace {

struct Buffer {
  std::unique_ptr<uint8_t[]> bytes;
  size_t capacity = 0;
};

}

// The last holder of a picture, on whichever thread, leaves its buffer here for the next.
struct PictureSlot::Spare {
  std::mutex mutex;
  Buffer buffer;

  Buffer exchange(Buffer other) {
    const std::lock_guard lock(mutex);
    return std::exchange(buffer, std::move(other));
  }
};

PictureSlot::PictureSlot(Redraw redraw) : redraw_(std::move(redraw)), spare_(std::make_shared<Spare>()) {}

Result<void> PictureSlot::publish(uint32_t width, uint32_t height, const Draw& draw) {
  const size_t size = size_t{width} * height * 4;
  Buffer buffer = spare_->exchange({});
  if (buffer.capacity < size || buffer.capacity > 2 * size)
    buffer = {std::make_unique_for_overwrite<uint8_t[]>(size), size};
  if (const auto drawn = draw({buffer.bytes.get(), size}); !drawn) return drawn;

  const auto give_back = [spare = spare_, capacity = buffer.capacity](uint8_t* bytes) {
    spare->exchange({std::unique_ptr<uint8_t[]>(bytes), capacity});
  };
  put({.rgba = {buffer.bytes.release(), give_back}, .width = width, .height = height});
  return {};
}

void PictureSlot::refuse() {
  put({});
}

std::optional<Picture> PictureSlot::latest(bool is_seen) {
  if (is_seen) was_seen_ = true;
  const std::lock_guard lock(mutex_);
  return latest_;
}

void PictureSlot::set_box(uint32_t width, uint32_t height) {
  box_width_ = width;
  box_height_ = height;
}

uint32_t PictureSlot::width_in_box(uint32_t width, uint32_t height) {
  const uint64_t by_height = (uint64_t{box_height_} * width + height - 1) / height;
  return uint32_t(std::clamp<uint64_t>(by_height, 1, std::max(box_width_.load(), 1u)));
}

void PictureSlot::put(Picture picture) {
  {
    const std::lock_guard lock(mutex_);
    if (!latest_) latest_.emplace();
    picture.number = latest_->number + 1;
    std::swap(*latest_, picture);
  }
  if (redraw_) redraw_();
}

}
