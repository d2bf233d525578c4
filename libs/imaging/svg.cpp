#include "imaging/svg.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include <cairo.h>
#include <librsvg/rsvg.h>

namespace imaging {
namespace {

constexpr double LONGEST_SIDE = 2048;

struct Unref {
  void operator()(RsvgHandle* document) const { g_object_unref(document); }
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
  void operator()(cairo_t* painter) const { cairo_destroy(painter); }
};
template <class T> using Owned = std::unique_ptr<T, Unref>;

base::Error take_error(GError* error) {
  base::Error text{error ? error->message : "the drawing is damaged"};
  g_clear_error(&error);
  return text;
}

// Documents that only say how they are divided get that size, as browsers do without a layout.
void natural_size(RsvgHandle* document, double& width, double& height) {
  if (rsvg_handle_get_intrinsic_size_in_pixels(document, &width, &height) && width > 0 && height > 0) return;
  gboolean has_width, has_height, has_view_box;
  RsvgLength length;
  RsvgRectangle view_box;
  rsvg_handle_get_intrinsic_dimensions(document, &has_width, &length, &has_height, &length, &has_view_box, &view_box);
  width = has_view_box && view_box.width > 0 ? view_box.width : 300;
  height = has_view_box && view_box.height > 0 ? view_box.height : 150;
}

// The painter's pixels are 32-bit numbers, alpha first, with the colours multiplied by it.
Picture to_picture(cairo_surface_t* surface, uint32_t width, uint32_t height) {
  cairo_surface_flush(surface);
  Picture picture{width, height};
  const uint8_t* bytes = cairo_image_surface_get_data(surface);
  const auto stride = size_t(cairo_image_surface_get_stride(surface));
  for (uint32_t y = 0; y < height; ++y) {
    const auto* from = reinterpret_cast<const uint32_t*>(bytes + y * stride);
    uint8_t* to = picture.row(y);
    for (uint32_t x = 0; x < width; ++x, to += 4) {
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

Result<Picture> draw_svg(std::string_view text, Box within) {
  GError* error = nullptr;
  const Owned<RsvgHandle> document(
      rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), &error));
  if (!document) return std::unexpected(take_error(error));

  double width = 0, height = 0;
  natural_size(document.get(), width, height);
  double scale = within.width > 0 && within.height > 0 ? std::min(within.width / width, within.height / height) : 1;
  scale = std::min(scale, LONGEST_SIDE / std::max(width, height));
  const double drawn_width = std::max(1., std::round(width * scale)),
               drawn_height = std::max(1., std::round(height * scale));

  const Owned<cairo_surface_t> surface(
      cairo_image_surface_create(CAIRO_FORMAT_ARGB32, int(drawn_width), int(drawn_height)));
  const Owned<cairo_t> painter(cairo_create(surface.get()));
  const RsvgRectangle whole{0, 0, drawn_width, drawn_height};
  if (!rsvg_handle_render_document(document.get(), painter.get(), &whole, &error))
    return std::unexpected(take_error(error));
  return to_picture(surface.get(), uint32_t(drawn_width), uint32_t(drawn_height));
}

}
