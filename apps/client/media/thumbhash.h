#pragma once

#include <optional>
#include <string_view>

#include "drawcore/textures.h"

namespace media {

// The blurred preview that comes with an attachment, some 25 bytes in base64. None: the text isn't a valid hash.
std::optional<drawcore::RgbaImage> picture_from_thumbhash(std::string_view base64);

}
