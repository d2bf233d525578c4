#pragma once

#include <memory>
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

// A picture file, scaled down if need be. That of an avatar leaves its colour under its address.
Result<std::shared_ptr<const drawcore::RgbaImage>> decode_image(std::string_view file, std::string_view address = {},
                                                                size_t most_pixels = MOST_KEPT_PIXELS);

std::shared_ptr<const drawcore::RgbaImage> to_image(const imaging::Picture&);

}
