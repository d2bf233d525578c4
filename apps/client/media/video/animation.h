#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "media/video/frame_store.h"

namespace video {

// A decoded animation. Small frames are kept as they are, large ones are packed.
struct Animation {
  std::vector<std::shared_ptr<const drawcore::RgbaImage>> images;
  std::unique_ptr<FrameStore> store;
  std::vector<uint64_t> ends;  // when each frame ends, in ms from the start

  size_t frame_count() const;
  drawcore::PixelSize size() const;  // of the first frame
  size_t byte_size() const;
  std::shared_ptr<const drawcore::RgbaImage> frame(size_t number) const;  // past the end: the last
  std::shared_ptr<Animation> first_frame_only() const;
};

}
