#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "toolkit/types.h"

// Colours for people who haven't chosen one, taken from their avatars. Any thread may call.
namespace media {

void remember_avatar_colour(std::string_view address, std::array<uint8_t, 3> rgb);
std::optional<toolkit::Colour> avatar_colour(std::string_view address);  // none: not loaded yet

}
