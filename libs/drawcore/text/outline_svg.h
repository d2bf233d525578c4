#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace drawcore::text {

// The icon of that name in an icon font, as a square SVG document in `currentColor`. Empty: the font doesn't have it.
std::string outline_svg(std::span<const uint8_t> font, std::string_view name, float side);

}
