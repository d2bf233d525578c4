/*
 * Packs small images in rows into one texture that grows downwards, and remembers which part has
 * changed. The constructor draws a white texel and a row of discs at the top; glyphs follow from
 * GLYPH_START_Y. allocate() only reserves a place and marks it as changed, and take_delta() hands
 * over the marked part and forgets it, so texels have to be written between the two.
 */
#include "drawcore/glyph_atlas.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <limits>
#include <utility>

#include "base/log.h"

namespace drawcore::texture_atlas {
namespace {

constexpr uint32_t FURTHEST = std::numeric_limits<uint32_t>::max();
// The least corner is beyond the greatest, so the first min and max with a real area yield just
// that area.
constexpr PixelSize NOWHERE_MIN{FURTHEST, FURTHEST}, NOWHERE_MAX{0, 0};
constexpr PixelSize EVERYWHERE_MIN{0, 0}, EVERYWHERE_MAX{FURTHEST, FURTHEST};

constexpr float LARGEST_DISC = 8;

// The painter undoes this exponent for glyphs, but uses discs as they are.
uint8_t encode(float coverage) {
  return uint8_t(std::clamp(std::pow(coverage, 0.45f) * 255 + 0.5f, 0.f, 255.f));
}

}

GlyphAtlas::GlyphAtlas(PixelSize size)
    : image_{size[0], size[1], std::vector<uint8_t>(size_t(size[0]) * size[1])},
      dirty_min_(EVERYWHERE_MIN),
      dirty_max_(EVERYWHERE_MAX) {
  assert(size[0] >= 1024 && "Tiny texture atlas");
  // Must come before any other allocation to land at the origin, where vertices with an empty uv
  // point.
  [[maybe_unused]] const PixelSize white = allocate(1, 1);
  assert((white == PixelSize{0, 0}));
  image_.at(0, 0) = 255;

  for (int k = 0;; ++k) {
    // Radii grow by the square root of 2: 0.5, 0.71, 1 and so on to 8, which makes nine discs. The
    // largest reaches 9 texels from its middle and is 19 wide.
    const float radius = std::exp2(float(k) / 2 - 1);
    if (radius > LARGEST_DISC) break;
    const int half = int(std::ceil(radius + 0.5f));
    const auto side = uint32_t(2 * half + 1);
    const auto [x, y] = allocate(side, side);
    for (int dy = -half; dy <= half; ++dy)
      for (int dx = -half; dx <= half; ++dx) {
        // Falls from 1 to 0 over one texel across the rim.
        const float coverage = std::clamp(radius + 0.5f - std::hypot(float(dx), float(dy)), 0.f, 1.f);
        image_.at(uint32_t(int(x) + half + dx), uint32_t(int(y) + half + dy)) = encode(coverage);
      }
    discs_.push_back({{x, y}, {x + side, y + side}, radius});
  }
  assert(cursor_[1] + row_height_ < GLYPH_START_Y);
  cursor_ = {0, GLYPH_START_Y};
  row_height_ = 0;
}

PixelSize GlyphAtlas::allocate(uint32_t width, uint32_t height) {
  assert(width <= image_.width && "Tried to allocate a glyph wider than the texture atlas");
  // Neighbours and rows are kept one texel apart, so a new row starts below the tallest image of
  // the last one plus 1.
  if (cursor_[0] + width > image_.width) {
    cursor_ = {0, cursor_[1] + row_height_ + 1};
    row_height_ = height;
  } else {
    row_height_ = std::max(row_height_, height);
  }

  const uint32_t required = cursor_[1] + row_height_;
  // The height may grow up to the width. The width never changes, so rows keep their place when
  // the list of texels gets longer.
  if (required > image_.width) {
    log::warn("drawcore::texture_atlas", "drawcore texture atlas overflowed!");
    cursor_ = {0, image_.height / 3};  // overwrites older glyphs, until the next frame makes a new atlas
    overflowed_ = true;
  } else if (required >= image_.height) {
    while (required >= image_.height) image_.height *= 2;
    image_.texels.resize(size_t(image_.width) * image_.height);
    // A taller texture can't be updated in part, so all of it is due again.
    dirty_min_ = EVERYWHERE_MIN;
    dirty_max_ = EVERYWHERE_MAX;
  }

  const PixelSize at = cursor_;
  cursor_[0] += width + 1;
  dirty_min_ = {std::min(dirty_min_[0], at[0]), std::min(dirty_min_[1], at[1])};
  dirty_max_ = {std::max(dirty_max_[0], at[0] + width), std::max(dirty_max_[1], at[1] + height)};
  return at;
}

std::optional<TextureUpload> GlyphAtlas::take_delta() {
  const PixelSize min = std::exchange(dirty_min_, NOWHERE_MIN), max = std::exchange(dirty_max_, NOWHERE_MAX);
  if (min == NOWHERE_MIN && max == NOWHERE_MAX) return {};
  // Without a position the upload stands for the whole texture, otherwise for the changed
  // rectangle at `min`.
  if (min == EVERYWHERE_MIN && max == EVERYWHERE_MAX) return TextureUpload{image_, {}, {}};
  return TextureUpload{image_.region(min, {max[0] - min[0], max[1] - min[1]}), {}, min};
}

std::vector<DiscSprite> GlyphAtlas::disc_sprites() const {
  // Divides by the current size, so the results are out of date as soon as the atlas grows.
  const toolkit::Vec2 size{float(image_.width), float(image_.height)};
  const auto uv = [size](PixelSize texel) { return toolkit::Vec2{float(texel[0]), float(texel[1])} / size; };
  std::vector<DiscSprite> sprites;
  for (const Disc& disc : discs_)
    sprites.push_back({{uv(disc.min), uv(disc.max)}, disc.radius, float(disc.max[0] - disc.min[0])});
  return sprites;
}

// Measured against the width, since that is the greatest height.
float GlyphAtlas::fill_ratio() const {
  return overflowed_ ? 1 : float(cursor_[1] + row_height_) / float(image_.width);
}

}
