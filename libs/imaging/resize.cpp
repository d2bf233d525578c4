#include "imaging/resize.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace imaging {
namespace {

using Pixel [[gnu::vector_size(16)]] = float;

float triangle(float x) {
  return std::max(0.f, 1 - std::abs(x));
}

float lanczos(float x) {
  constexpr float LOBES = 3;
  if (x == 0) return 1;
  if (std::abs(x) >= LOBES) return 0;
  const float angle = std::numbers::pi_v<float> * x;
  return LOBES * std::sin(angle) * std::sin(angle / LOBES) / (angle * angle);
}

// The pixels along one side from which a new pixel is made, with their weights.
struct Window {
  uint32_t begin = 0;
  std::vector<float> weights;
};

std::vector<Window> windows(uint32_t from, uint32_t to, Smoothing smoothing) {
  const float ratio = float(from) / float(to), scale = std::max(ratio, 1.f);
  const float radius = scale * (smoothing == Smoothing::Lanczos ? 3.f : 1.f);
  std::vector<Window> all(to);
  for (uint32_t i = 0; i < to; ++i) {
    const float centre = (float(i) + 0.5f) * ratio;
    const auto begin = uint32_t(std::clamp(std::floor(centre - radius), 0.f, float(from - 1)));
    const auto end = uint32_t(std::clamp(std::ceil(centre + radius), float(begin + 1), float(from)));
    Window& window = all[i];
    window.begin = begin;
    float sum = 0;
    for (uint32_t source = begin; source < end; ++source) {
      const float distance = (float(source) + 0.5f - centre) / scale;
      window.weights.push_back(smoothing == Smoothing::Lanczos ? lanczos(distance) : triangle(distance));
      sum += window.weights.back();
    }
    for (float& weight : window.weights) weight /= sum;
  }
  return all;
}

bool is_opaque(const Picture& picture) {
  uint8_t alpha = 255;
  for (size_t i = 3; i < picture.rgba.size(); i += 4) alpha &= picture.rgba[i];
  return alpha == 255;
}

// Colours are weighted by their opacity. Otherwise transparent pixels would darken the edges.
void add_row(std::vector<Pixel>& sum, const uint8_t* row, float weight, bool opaque) {
  if (opaque) {
    auto* values = reinterpret_cast<float*>(sum.data());
    for (size_t i = 0; i < sum.size() * 4; ++i) values[i] += float(row[i]) * weight;
    return;
  }
  for (Pixel& pixel : sum) {
    const float alpha = float(row[3]) * weight;
    pixel += Pixel{float(row[0]), float(row[1]), float(row[2]), 1} * alpha;
    row += 4;
  }
}

void store(Pixel pixel, uint8_t* to, bool opaque) {
  if (!opaque && pixel[3] > 0) pixel /= Pixel{pixel[3], pixel[3], pixel[3], 1};
  for (int channel = 0; channel < 4; ++channel) to[channel] = uint8_t(std::clamp(pixel[channel] + 0.5f, 0.f, 255.f));
}

}

Picture resized(const Picture& picture, uint32_t width, uint32_t height, Smoothing smoothing) {
  if (width == picture.width && height == picture.height) return picture;
  const auto columns = windows(picture.width, width, smoothing), rows = windows(picture.height, height, smoothing);
  const bool opaque = is_opaque(picture);
  Picture result{width, height};
  std::vector<Pixel> sum(picture.width);
  for (uint32_t y = 0; y < height; ++y) {
    std::ranges::fill(sum, Pixel{});
    for (uint32_t i = 0; i < rows[y].weights.size(); ++i)
      add_row(sum, picture.row(rows[y].begin + i), rows[y].weights[i], opaque);
    uint8_t* to = result.row(y);
    for (const Window& column : columns) {
      Pixel pixel{};
      const Pixel* from = sum.data() + column.begin;
      for (const float weight : column.weights) pixel += *from++ * weight;
      store(pixel, to, opaque);
      to += 4;
    }
  }
  return result;
}

}
