#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "base/result.h"
#include "media/video/animation.h"

namespace video {

// Decodes an animation, if need be to fewer and smaller frames than the file has. The end of the key may say how large
// it is drawn: "#@effect=320", "#@thumb=160x90", "#lottie=160" or "#lottie=160,still".
Result<std::shared_ptr<Animation>> decode_animation(std::string_view key, std::string_view file);
bool is_sticker(std::string_view file);  // a drawing in JSON

struct SizeCaps {
  uint64_t width, height, frames = 150;
  bool operator==(const SizeCaps&) const = default;
};
SizeCaps size_caps(std::string_view key, SizeCaps otherwise);

}
