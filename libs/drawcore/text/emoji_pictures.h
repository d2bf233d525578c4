#pragma once

#include <optional>
#include <string_view>

#include "drawcore/textures.h"

// Colour emoji from the font that the program carries, which holds a picture of each. Any thread.
namespace drawcore::text {

bool has_emoji_picture(std::string_view cluster);

// 72 × 72 pixels. None: the font doesn't know this emoji.
std::optional<RgbaImage> emoji_picture(std::string_view cluster);

}
