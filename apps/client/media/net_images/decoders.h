#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "base/result.h"
#include "media/net_images/decode_limits.h"
#include "toolkit/images.h"

namespace imaging {
struct Picture;
}

namespace net_images {

// For toolkit::install_standard_loaders.
toolkit::Decoders decoders();

struct DecodedImage {
  std::shared_ptr<const drawcore::RgbaImage> pixels;
  std::optional<std::array<uint8_t, 3>> colour;  // the picture's main colour, if asked for
};
// Decodes a picture file, scaled down if need be. Leave files from other people to decoding::Helper.
Result<DecodedImage> decode_image(std::string_view file, size_t most_pixels = MOST_KEPT_PIXELS,
                                  bool with_colour = false);
Result<DecodedImage> decode_poster(std::string_view file);  // the first picture of a GIF, which may really be a video

std::shared_ptr<const drawcore::RgbaImage> to_image(const imaging::Picture&);

}
