/*
 * Halves a picture by averaging blocks of two by two texels. Colours go through two tables, from
 * byte to linear light and from the sum of four lights back to the nearest byte, so no power has
 * to be computed per texel.
 */
#include "glpainter/mipmaps.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace glpainter {
namespace {

using drawcore::Colour, drawcore::RgbaImage;

constexpr int MOST_LIGHT = 4095;  // with 12 bits, even the darkest greys stay different

struct Light {
  std::array<uint16_t, 256> of_byte{};
  std::array<uint8_t, 4 * MOST_LIGHT + 1> byte_of_four{};  // indexed by the sum of four texels' light

  Light() {
    for (size_t byte = 0; byte < of_byte.size(); ++byte) {
      const double value = double(byte) / 255;
      const double light = value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
      of_byte[byte] = uint16_t(std::lround(light * MOST_LIGHT));
    }
    // Both tables rise, so one pass is enough. The byte advances once the sum passes the middle
    // between two neighbours: for 187 and 188 that is 2 * (2035 + 2059) = 8188, so two white and
    // two black texels (8190) give 188.
    size_t byte = 0;
    for (size_t sum = 0; sum < byte_of_four.size(); ++sum) {
      while (byte < 255 && sum > 2 * size_t(of_byte[byte] + of_byte[byte + 1])) ++byte;
      byte_of_four[sum] = uint8_t(byte);
    }
  }
};

}

RgbaImage halved(const RgbaImage& image) {
  static const Light light;
  RgbaImage half{std::max(image.width / 2, 1u), std::max(image.height / 2, 1u), {}};
  half.pixels.reserve(size_t(half.width) * half.height);
  // Offsets to the neighbours. In a picture one texel wide or high they are 0, so the same texel
  // counts twice.
  const uint32_t right = image.width > 1, below = image.height > 1 ? image.width : 0;
  for (uint32_t y = 0; y < half.height; ++y) {
    const Colour* four = &image.pixels[size_t(y) * 2 * image.width];
    for (uint32_t x = 0; x < half.width; ++x, four += 2) {
      const Colour &a = four[0], &b = four[right], &c = four[below], &d = four[below + right];
      const auto mean = [&](uint8_t Colour::* part) {
        return light.byte_of_four[size_t(light.of_byte[a.*part] + light.of_byte[b.*part] + light.of_byte[c.*part] +
                                         light.of_byte[d.*part])];
      };
      // Alpha is not gamma-coded, so its bytes are averaged directly; the 2 rounds to the nearest.
      half.pixels.push_back(
          {mean(&Colour::r), mean(&Colour::g), mean(&Colour::b), uint8_t((a.a + b.a + c.a + d.a + 2) / 4)});
    }
  }
  return half;
}

}
