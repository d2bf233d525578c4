#pragma once

#include <memory>

#include "toolkit/images.h"

namespace imaging {
struct Picture;
}

namespace net_images {

// For toolkit::install_standard_loaders.
toolkit::Decoders decoders();

std::shared_ptr<const drawcore::RgbaImage> to_image(const imaging::Picture&);

}
