/*
 * Paints squircles from one corner, which is worked out once for a square of size 1, then mirrored
 * into the other three and stretched to the rectangle. paint_squircle fills that outline with a
 * colour. paint_squircle_image first aligns the rectangle to the screen's pixels, then lays a
 * loaded texture over the same outline.
 */
#include "ui/widgets/squircle.h"

#include <array>
#include <cmath>

#include "style/palette.h"
#include "ui/widgets/painted_shapes.h"

namespace ui {

namespace {

constexpr float GRID = 40;
constexpr size_t STEPS = 6;

// The top left corner, from the left side to the top: three curves on a grid of 40.
constexpr Vec2 CORNER[3][4] = {
    {{0, 17.4545f}, {0, 11.3449f}, {0, 8.29005f}, {1.18902f, 5.95647f}},
    {{1.18902f, 5.95647f}, {2.23491f, 3.90379f}, {3.90379f, 2.23491f}, {5.95647f, 1.18902f}},
    {{5.95647f, 1.18902f}, {8.29005f, 0}, {11.3449f, 0}, {17.4545f, 0}},
};

using Corner = std::array<Vec2, 3 * STEPS + 1>;

Corner make_corner() {
  Corner points;
  for (size_t curve = 0; curve < 3; ++curve)
    for (size_t step = 0; step < STEPS; ++step) {
      // Stops short of 1, because the end of each curve is the start of the next and would be
      // added twice. The very last point has no next curve and is added after the loops, which
      // makes 3 * 6 + 1 = 19.
      const float t = float(step) / STEPS, s = 1 - t;
      const auto& p = CORNER[curve];
      // A point on a cubic Bézier curve, where p[0] and p[3] are its ends and the other two pull
      // it into shape.
      points[curve * STEPS + step] =
          (s * s * s * p[0] + 3 * s * s * t * p[1] + 3 * s * t * t * p[2] + t * t * t * p[3]) / GRID;
    }
  points.back() = CORNER[2][3] / GRID;
  return points;
}

// Goes clockwise from the left side. Every other corner is walked backwards, so that each one
// begins near where the last ended; in one direction the outline would cross itself. The straight
// parts of the sides come from joining the corners.
std::vector<Vec2> squircle_outline(const Rect& rect) {
  static const Corner corner = make_corner();
  std::vector<Vec2> points;
  points.reserve(4 * corner.size());
  const auto add = [&](float x, float y) { points.push_back(rect.min + Vec2{x, y} * rect.size()); };
  for (size_t i = 0; i < corner.size(); ++i) add(corner[i].x, corner[i].y);
  for (size_t i = corner.size(); i-- > 0;) add(1 - corner[i].x, corner[i].y);
  for (size_t i = 0; i < corner.size(); ++i) add(1 - corner[i].x, 1 - corner[i].y);
  for (size_t i = corner.size(); i-- > 0;) add(corner[i].x, 1 - corner[i].y);
  return points;
}

Rect on_pixels(const Rect& rect, float pixels_per_point) {
  const auto snap = [=](Vec2 p) {
    // At 2 pixels per point, 10.3 becomes 20.6, then 21, then 10.5.
    return Vec2{std::round(p.x * pixels_per_point), std::round(p.y * pixels_per_point)} / pixels_per_point;
  };
  return {snap(rect.min), snap(rect.max)};
}

}

void paint_squircle(Painter& painter, const Rect& rect, Colour colour) {
  painter.polygon(squircle_outline(rect), colour);
}

bool paint_squircle_image(Ui& ui, const Rect& wanted, std::string_view address) {
  const float scale = ui.ctx().pixels_per_point();
  const Rect rect = on_pixels(wanted, scale);
  const TextureLoad load = ui.ctx().load_texture(address, {.pixels = rect.size() * scale});
  const auto* texture = std::get_if<Texture>(&load);
  if (!texture) return false;
  // The whole texture is stretched over the rectangle without cropping, so a picture of other
  // proportions would be distorted.
  drawcore::Mesh mesh = smooth_shape(ui, rect.center(), squircle_outline(rect), [&](Vec2 pos) {
    return drawcore::Vertex{.pos = pos, .uv = (pos - rect.min) / rect.size(), .colour = palette::WHITE};
  });
  mesh.texture = texture->key;
  ui.painter().mesh(std::move(mesh));
  return true;
}

}
