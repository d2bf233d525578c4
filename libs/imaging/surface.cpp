#include "imaging/surface.h"

#include <algorithm>

namespace imaging {

// Cairo's pixels are 32-bit numbers with alpha first, and their colours are multiplied by alpha.
Picture to_picture(cairo_surface_t* surface) {
  cairo_surface_flush(surface);
  Picture picture{uint32_t(cairo_image_surface_get_width(surface)), uint32_t(cairo_image_surface_get_height(surface))};
  const uint8_t* bytes = cairo_image_surface_get_data(surface);
  const auto stride = size_t(cairo_image_surface_get_stride(surface));
  for (uint32_t y = 0; y < picture.height; ++y) {
    const auto* from = reinterpret_cast<const uint32_t*>(bytes + y * stride);
    uint8_t* to = picture.row(y);
    for (uint32_t x = 0; x < picture.width; ++x, to += 4) {
      const uint32_t pixel = from[x], alpha = pixel >> 24;
      if (alpha == 0) continue;
      for (int channel = 0; channel < 3; ++channel)
        to[channel] = uint8_t(std::min(255u, ((pixel >> (16 - channel * 8) & 255) * 255 + alpha / 2) / alpha));
      to[3] = uint8_t(alpha);
    }
  }
  return picture;
}

}
