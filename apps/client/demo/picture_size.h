#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace demo {

struct PictureSize {
  uint32_t width = 0, height = 0;
};

// Reads the first bytes of a PNG, GIF, JPEG or WebP. None: it isn't a picture.
std::optional<PictureSize> picture_size(std::string_view bytes);

}
