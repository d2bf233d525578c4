#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

namespace imaging {

// Red, green, blue. None: all is transparent or white.
std::optional<std::array<uint8_t, 3>> dominant_colour(std::span<const uint8_t> rgba);

}
