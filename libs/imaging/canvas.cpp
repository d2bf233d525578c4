/*
 * Paints parts onto a canvas of RGBA bytes and takes them back. The functions don't check bounds:
 * the area must lie inside the canvas, and the part must be at least as big as the area.
 */
#include "imaging/canvas.h"

#include <algorithm>
#include <utility>

namespace imaging {
namespace {

// The colours aren't multiplied by alpha, so each is weighted by how much of it is seen.
void blend(uint8_t* below, const uint8_t* above) {
  const uint32_t alpha = above[3], rest = below[3] * (255 - alpha);
  // Never 0, because paint_over() calls this only for alpha from 1 to 254. Black with alpha 128
  // over opaque white: rest is 32385, sum is 65025, and each colour becomes 127.
  const uint32_t sum = alpha * 255 + rest;
  for (int channel = 0; channel < 3; ++channel)
    below[channel] = uint8_t((above[channel] * alpha * 255 + below[channel] * rest + sum / 2) / sum);
  below[3] = uint8_t((sum + 127) / 255);
}

}

void copy_into(Picture& canvas, const Picture& part, Area area) {
  for (uint32_t y = 0; y < area.height; ++y)
    std::copy_n(part.row(y), size_t(area.width) * 4, canvas.row(area.y + y) + size_t(area.x) * 4);
}

void paint_over(Picture& canvas, const Picture& part, Area area) {
  for (uint32_t y = 0; y < area.height; ++y) {
    const uint8_t* above = part.row(y);
    uint8_t* below = canvas.row(area.y + y) + size_t(area.x) * 4;
    for (const uint8_t* end = above + size_t(area.width) * 4; above != end; above += 4, below += 4) {
      if (above[3] == 255)
        std::copy_n(above, 4, below);
      else if (above[3] != 0)
        blend(below, above);
    }
  }
}

void Undo::clear_later(Area area) {
  area_ = area;
  // An empty copy is what tells apply() to clear the area.
  before_ = {};
}

void Undo::restore_later(const Picture& canvas, Area area) {
  area_ = area;
  before_ = {area.width, area.height};
  for (uint32_t y = 0; y < area.height; ++y)
    std::copy_n(canvas.row(area.y + y) + size_t(area.x) * 4, size_t(area.width) * 4, before_.row(y));
}

void Undo::apply(Picture& canvas) {
  // Taking the area out makes the undo happen once; the empty area left behind has no rows to
  // clear.
  const Area area = std::exchange(area_, {});
  if (before_.rgba.empty()) {
    for (uint32_t y = 0; y < area.height; ++y)
      std::fill_n(canvas.row(area.y + y) + size_t(area.x) * 4, size_t(area.width) * 4, uint8_t(0));
  } else {
    copy_into(canvas, std::exchange(before_, {}), area);
  }
}

}
