#pragma once

#include <optional>
#include <string_view>

#include "drawcore/textures.h"

namespace media {

// The blurred picture that comes with an attachment, some 25 bytes in base64. None: not a hash.
std::optional<drawcore::RgbaImage> picture_from_thumbhash(std::string_view base64);

}
