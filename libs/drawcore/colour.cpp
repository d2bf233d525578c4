/*
 * Multiplies colours by their alpha in linear light, since scaling the encoded bytes would give
 * other shades. The products come from a table of 64 KiB that is filled at the first translucent
 * colour.
 */
#include "drawcore/colour.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace drawcore {
namespace {

float linear_light(float value) {
  return value <= 10 ? value / 3294.6f : std::pow((value + 14.025f) / 269.025f, 2.4f);
}

// The inverse of linear_light, rounded to the nearest byte. White at alpha 128 has the light
// 0.502, which gives 187.85 and so 188.
uint8_t encode(float light) {
  const float byte = light <= 0            ? 0
                     : light <= 0.0031308f ? 3294.6f * light
                                           : 269.025f * std::pow(light, 0.41666666f) - 14.025f;
  return uint8_t(std::clamp(byte + 0.5f, 0.f, 255.f));
}

// Indexed by alpha, then by value. Replaces three powers for each pixel by three reads.
using PremultiplyTable = std::array<uint8_t, 256 * 256>;

const PremultiplyTable& premultiply_table() {
  static const PremultiplyTable table = [] {
    PremultiplyTable made;
    for (size_t value = 0; value < 256; ++value) {
      const float light = linear_light(float(value));
      for (size_t alpha = 0; alpha < 256; ++alpha) made[alpha * 256 + value] = encode(light * (float(alpha) / 255));
    }
    return made;
  }();
  return table;
}

}

Colour colour_from_unmultiplied(uint8_t r, uint8_t g, uint8_t b, uint8_t a) {
  // The two ends skip the table: nothing is left of a transparent colour, and an opaque one keeps
  // its exact bytes.
  if (a == 0) return {};
  if (a == 255) return {r, g, b, a};
  const uint8_t* row = premultiply_table().data() + a * 256;
  return {row[r], row[g], row[b], a};
}

}
