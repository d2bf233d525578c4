#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace drawcore::text {

// The picture that an icon font draws for a name, as an SVG document in `currentColor` with that side. Empty: none.
std::string outline_svg(std::span<const uint8_t> font, std::string_view name, float side);

}
