/*
 * Moves and scales shapes in place, names the texture a shape needs and converts a rectangle in
 * points to a viewport in pixels. scale_translate visits the variant, calling itself for the
 * members of a list. Positions are scaled and moved, while lengths such as radii and line widths
 * are only scaled.
 */
#include "drawcore/shape.h"

#include <algorithm>
#include <cmath>

#include "drawcore/text/galley.h"

namespace drawcore {
namespace {

using toolkit::Rect, toolkit::Vec2;

// Joins lambdas into one visitor. There is no catch-all among those in scale_translate, so a new
// kind of shape without a fitting handler does not compile.
template <class... Cases> struct Overloaded : Cases... {
  using Cases::operator()...;
};

// Scales about the origin, not about the rectangle's own centre.
Rect scaled(const Rect& rect, float by) {
  return {rect.min * by, rect.max * by};
}

// The galley may be in the layout cache, where others would see a change. So a copy is scaled.
void scale_galley(std::shared_ptr<const text::Galley>& galley, float scale) {
  // With nothing to change, the galley stays shared and no copy is paid for.
  if (!galley || scale == 1) return;
  auto own = std::make_shared<text::Galley>(*galley);
  for (text::Row& row : own->rows) {
    row.mesh_bounds = scaled(row.mesh_bounds, scale);
    for (Vertex& vertex : row.mesh.vertices) vertex.pos = vertex.pos * scale;
  }
  own->rect = scaled(own->rect, scale);
  own->mesh_bounds = scaled(own->mesh_bounds, scale);
  // Only this shape's pointer changes. Other holders keep the unscaled galley.
  galley = std::move(own);
}

// Rounds halves away from zero. Values beyond the range become the nearest in it.
int32_t to_pixel(float value) {
  // clamp would let a NaN through, and converting it to an integer is undefined.
  if (std::isnan(value)) return 0;
  // A double holds both limits exactly. As a float, INT32_MAX would round up to a value that no
  // longer fits.
  return int32_t(std::clamp(std::round(double(value)), double(INT32_MIN), double(INT32_MAX)));
}

}

// A colour that is not a plain Colour leaves solid null, and then only the width can make the
// style empty.
bool PathStyle::empty() const {
  const Colour* solid = std::get_if<Colour>(&colour);
  return width <= 0 || (solid && *solid == Colour{});
}

void Shape::scale_translate(float scale, Vec2 translation) {
  // Scale comes first, so the translation is not scaled: 10 with scale 2 and translation 5 gives
  // 25.
  const auto move = [=](Vec2& point) { point = point * scale + translation; };
  const auto move_rect = [=](Rect& rect) {
    move(rect.min);
    move(rect.max);
  };
  const auto move_curve = [=](auto& curve) {
    for (Vec2& point : curve.points) move(point);
    curve.outline.width *= scale;
  };
  std::visit(Overloaded{
                 [](std::monostate) {},
                 [&](shape::List& list) {
                   for (Shape& shape : list) shape.scale_translate(scale, translation);
                 },
                 [&](shape::CircleSpec& circle) {
                   move(circle.center);
                   circle.radius *= scale;
                   circle.line.width *= scale;
                 },
                 [&](shape::EllipseSpec& ellipse) {
                   move(ellipse.center);
                   ellipse.radii = ellipse.radii * scale;
                   ellipse.line.width *= scale;
                 },
                 [&](shape::SegmentSpec& segment) {
                   move(segment.from);
                   move(segment.to);
                   segment.outline.width *= scale;
                 },
                 [&](shape::PolylineSpec& line) { move_curve(line); },
                 [&](shape::RectangleSpec& rectangle) {
                   move_rect(rectangle.rect);
                   // Bound by position, so the names must follow the order of the fields in
                   // CornerRadii. The copy keeps the old values while the new ones are written.
                   const auto [nw, ne, sw, se] = rectangle.corners;
                   rectangle.corners = {nw * scale, ne * scale, sw * scale, se * scale};
                   rectangle.line.width *= scale;
                 },
                 [&](shape::TextSpec& text) {
                   // The galley's coordinates are relative to pos, so it is scaled but not moved.
                   move(text.pos);
                   scale_galley(text.galley, scale);
                 },
                 [&](Mesh& mesh) {
                   for (Vertex& vertex : mesh.vertices) move(vertex.pos);
                 },
                 [&](bezier::QuadraticBezier& curve) { move_curve(curve); },
                 [&](bezier::CubicBezier& curve) { move_curve(curve); },
                 [&](shape::CustomPaint& paint) { move_rect(paint.rect); },
             },
             what);
}

// tessellate_clip_shape uses this key to decide whether a shape can join the last mesh. Kinds not
// listed here share the default key.
TextureKey Shape::texture() const {
  if (const auto* rectangle = std::get_if<shape::RectangleSpec>(&what)) return rectangle->texture;
  if (const auto* mesh = std::get_if<Mesh>(&what)) return mesh->texture;
  return {};
}

PixelViewport PixelViewport::from_points(const Rect& rect, float pixels_per_point, PixelSize screen) {
  const auto width = int32_t(screen[0]), height = int32_t(screen[1]);
  // Each far edge is clamped from its near edge on, so sizes never go negative and clamp gets its
  // limits in order. A rectangle wholly off the screen ends up with no area.
  const int32_t left = std::clamp(to_pixel(rect.min.x * pixels_per_point), 0, width);
  const int32_t right = std::clamp(to_pixel(rect.max.x * pixels_per_point), left, width);
  const int32_t top = std::clamp(to_pixel(rect.min.y * pixels_per_point), 0, height);
  const int32_t bottom = std::clamp(to_pixel(rect.max.y * pixels_per_point), top, height);
  // The third value counts from the bottom of the screen. For y from 10 to 20 at 2 pixels per
  // point on a screen 100 high, top is 20, bottom 40, the third value 60 and the height 20.
  return {left, top, height - bottom, right - left, bottom - top};
}

}
