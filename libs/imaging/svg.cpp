#include <algorithm>
#include <cmath>
#include <memory>

#include <librsvg/rsvg.h>

#include "imaging/drawings.h"
#include "imaging/surface.h"

namespace imaging {
namespace {

constexpr double LONGEST_SIDE = 2048;

struct Unref {
  void operator()(RsvgHandle* document) const { g_object_unref(document); }
};
using Document = std::unique_ptr<RsvgHandle, Unref>;

base::Error take_error(GError* error) {
  base::Error text{error ? error->message : "the drawing is damaged"};
  g_clear_error(&error);
  return text;
}

// A document without a size gets that of its view box, as in browsers.
void natural_size(RsvgHandle* document, double& width, double& height) {
  if (rsvg_handle_get_intrinsic_size_in_pixels(document, &width, &height) && width > 0 && height > 0) return;
  gboolean has_width, has_height, has_view_box;
  RsvgLength length;
  RsvgRectangle view_box;
  rsvg_handle_get_intrinsic_dimensions(document, &has_width, &length, &has_height, &length, &has_view_box, &view_box);
  width = has_view_box && view_box.width > 0 ? view_box.width : 300;
  height = has_view_box && view_box.height > 0 ? view_box.height : 150;
}

}

Result<Picture> in_module::draw_svg(std::string_view text, Box within) {
  GError* error = nullptr;
  const Document document(rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), &error));
  if (!document) return std::unexpected(take_error(error));

  double width = 0, height = 0;
  natural_size(document.get(), width, height);
  double scale = within.width > 0 && within.height > 0 ? std::min(within.width / width, within.height / height) : 1;
  scale = std::min(scale, LONGEST_SIDE / std::max(width, height));
  const double drawn_width = std::max(1., std::round(width * scale)),
               drawn_height = std::max(1., std::round(height * scale));

  const Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, int(drawn_width), int(drawn_height)));
  const SurfacePainter painter(cairo_create(surface.get()));
  const RsvgRectangle whole{0, 0, drawn_width, drawn_height};
  if (!rsvg_handle_render_document(document.get(), painter.get(), &whole, &error))
    return std::unexpected(take_error(error));
  return to_picture(surface.get());
}

}
