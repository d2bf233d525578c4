#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

#include "base/result.h"
#include "imaging/picture.h"

namespace imaging {

Result<std::string> encode_png(const Picture&);
// Much quicker: each pixel is the number of its colour, row after row.
using Palette = std::array<std::array<uint8_t, 3>, 256>;
Result<std::string> encode_png(uint32_t width, std::span<const uint8_t> numbers, const Palette&);

Result<std::string> encode_jpeg(const Picture&, int quality);  // 1 to 100; transparency is lost

}
