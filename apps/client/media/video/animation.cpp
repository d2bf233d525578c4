#include "media/video/animation.h"

#include <algorithm>

namespace video {

size_t Animation::frame_count() const {
  return store ? store->size() : images.size();
}

drawcore::PixelSize Animation::size() const {
  return store ? store->first_size() : drawcore::PixelSize{images.front()->width, images.front()->height};
}

size_t Animation::byte_size() const {
  size_t sum = store ? store->byte_size() : 0;
  for (const auto& image : images) sum += image->pixels.size() * 4;
  return sum;
}

std::shared_ptr<const drawcore::RgbaImage> Animation::frame(size_t number) const {
  return store ? store->frame(number) : images[std::min(number, images.size() - 1)];
}

std::shared_ptr<Animation> Animation::first_frame_only() const {
  auto first = std::make_shared<Animation>();
  if (store)
    first->store = std::make_unique<FrameStore>(store->every(store->size()));
  else
    first->images = {images.front()};
  first->ends = {0};
  return first;
}

}
