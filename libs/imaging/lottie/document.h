#pragma once

#include <cstdint>
#include <string_view>

#include "base/json/value.h"
#include "base/result.h"
#include "imaging/picture.h"

// Animated stickers: drawings in JSON whose numbers change from frame to frame.
namespace lottie {

struct Animation {
  json::Value root;
  double frame_rate = 60;
  double begin = 0, end = 60;  // frames; the last one isn't drawn
  double width = 512, height = 512;
};

Result<Animation> parse(std::string_view document);

// Returns a square picture, `size` pixels wide, into which the whole drawing fits. Any thread. Fails for drawings that
// would take too long.
Result<imaging::Picture> render(const Animation&, double frame, uint32_t size);

}
