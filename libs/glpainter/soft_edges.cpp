/*
 * Weights half transparent pixels by alpha as light instead of as sRGB values, by way of two
 * tables that are built once, at the first conversion.
 */
#include "glpainter/soft_edges.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace glpainter {
namespace {

using drawcore::Colour, drawcore::RgbaImage;

struct Tables {
  std::array<float, 256> light_of{};
  std::array<uint8_t, 4096> byte_of{};

  Tables() {
    for (size_t i = 0; i < light_of.size(); ++i) {
      const float value = float(i) / 255;
      light_of[i] = value <= 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
    }
    for (size_t i = 0; i < byte_of.size(); ++i) {
      const float light = float(i) / float(byte_of.size() - 1);
      const float value = light <= 0.0031308f ? light * 12.92f : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
      byte_of[i] = uint8_t(std::lround(value * 255));
    }
  }
};

// At alpha 255 the weighting would change nothing, and at 0 there is nothing to divide by.
bool is_soft(const Colour& pixel) {
  return pixel.a > 0 && pixel.a < 255;
}

}

bool has_soft_edges(const RgbaImage& image) {
  return std::ranges::any_of(image.pixels, is_soft);
}

RgbaImage weighted_as_light(RgbaImage image) {
  static const Tables tables;
  for (Colour& pixel : image.pixels) {
    if (!is_soft(pixel)) continue;
    const int alpha = pixel.a;
    const auto weigh = [alpha](uint8_t value) {
      // Undoes the multiplication by alpha, rounded; the limit keeps a colour brighter than its
      // alpha inside the table. With alpha 128, 64 becomes 128, which is 0.216 as light, 0.108
      // after weighting and 93 as a byte again.
      const int full = std::min((value * 255 + alpha / 2) / alpha, 255);
      const float light = tables.light_of[size_t(full)] * float(alpha) / 255;
      return tables.byte_of[size_t(light * float(tables.byte_of.size() - 1) + 0.5f)];
    };
    pixel = {weigh(pixel.r), weigh(pixel.g), weigh(pixel.b), pixel.a};
  }
  return image;
}

}
