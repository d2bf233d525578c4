/*
 * Turns clipped shapes into primitives, each a triangle mesh or a custom paint with its clip
 * rectangle. tessellate_shapes takes the shapes in paint order; tessellate_clip_shape opens lists,
 * picks the mesh to append to and passes the shape to the overload for its type. Overloads for
 * outlined shapes build a path in scratch_path_, from which fill_path and stroke_path_points add
 * triangles. clip_, feathering_ and the scratch buffers are shared by these steps, so a
 * Tessellator cannot serve two threads at once, and clip_ must be set before anything is culled.
 */
#include "drawcore/tessellator.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>

#include "drawcore/text/galley.h"
#include "drawcore/text_shapes.h"

namespace drawcore::tessellator {
namespace {

using shape::CustomPaint, shape::RectangleSpec;
using toolkit::Rect, toolkit::Vec2;

constexpr Colour CLEAR{};
constexpr float FURTHEST = 1e7f;  // infinite rectangles end here
constexpr LineStyle CLIP_MARK{2, {150, 255, 150, 255}};
constexpr LineStyle TEXT_MARK{0.5f, {0, 255, 0, 255}};

PathStyle outside(const LineStyle& line) {
  return {line.width, line.colour, StrokePlacement::Outside};
}
PathStyle centred(const LineStyle& line) {
  return {line.width, line.colour, StrokePlacement::Centred};
}
bool is_drawn(const LineStyle& line) {
  return line.width > 0 && line.colour != CLEAR;
}

// Grows from Rect::nothing(), which is also the result for an empty list.
Rect bounds_of(std::span<const Vec2> points) {
  Rect bounds = Rect::nothing();
  for (const Vec2 point : points) bounds = bounds.united({point, point});
  return bounds;
}
Rect bounds_of(const Mesh& mesh) {
  Rect bounds = Rect::nothing();
  for (const Vertex& vertex : mesh.vertices) bounds = bounds.united({vertex.pos, vertex.pos});
  return bounds;
}

bool has_sound_indices(const Mesh& mesh) {
  return std::ranges::all_of(mesh.indices, [&](uint32_t index) { return index < mesh.vertices.size(); });
}

// Only the last primitive is considered, as joining an earlier one would change the paint order.
// The reference is valid until out grows again.
Mesh& mesh_for(const Rect& clip, TextureKey texture, std::vector<ClipPrimitive>& out) {
  if (!out.empty() && out.back().clip == clip)
    if (Mesh* last = std::get_if<Mesh>(&out.back().primitive); last && last->texture == texture) return *last;
  out.push_back({clip, Mesh{}});
  return std::get<Mesh>(out.back().primitive);
}

// The points of an ellipse, closer together where it bends more.
std::vector<Vec2> ellipse_loop(const shape::EllipseSpec& ellipse, float pixels_per_point) {
  const auto [center, radii] = std::pair{ellipse.center, ellipse.radii};
  // The upper limit keeps the conversion to int in range and the number of points bounded, even
  // for an infinite radius.
  const float pixels = std::clamp(std::max(radii.x, radii.y) * pixels_per_point, 0.f, 1e6f);
  // Steps for a quarter: a radius of 320 pixels gives 20, and small ellipses get 8.
  const int steps = std::max(8, int(pixels) / 16);
  // Half for a circle, less for a wide ellipse and at most 1 for a tall one. radii.x must not be
  // zero, which the caller has checked.
  const float ratio = std::min(1.f, radii.y / radii.x / 2);
  std::vector<Vec2> quarter;
  for (int i = 1; i < steps; ++i) {
    const float p = float(i) / float(steps);
    // With a ratio of 0.5 this is p times a right angle, so the steps are even. Radii of 40 and 10
    // give 0.125, and p = 0.5 then lands at 28 degrees instead of 45, nearer the sharp end on the
    // x axis.
    const float angle = (2 * (p - p * p) * ratio + p * p) * float(M_PI_2);
    quarter.push_back(radii * Vec2{std::cos(angle), std::sin(angle)});
  }

  std::vector<Vec2> loop;
  // 4 * (steps - 1) points from the quarters and 4 on the axes, which are added exactly, without
  // rounding from cos and sin.
  loop.reserve(4 * size_t(steps));
  const auto add = [&](Vec2 offset) { loop.push_back(center + offset); };
  add({radii.x, 0});
  for (const Vec2 q : quarter) add(q);
  add({0, radii.y});
  // Every second quarter runs backwards, so that the angle keeps growing all the way round the
  // loop.
  for (size_t i = quarter.size(); i-- > 0;) add({-quarter[i].x, quarter[i].y});
  add({-radii.x, 0});
  for (const Vec2 q : quarter) add(-q);
  add({0, -radii.y});
  for (size_t i = quarter.size(); i-- > 0;) add({quarter[i].x, -quarter[i].y});
  return loop;
}

}

// The feathering width is given in pixels and kept in points: 1 pixel at 2 pixels per point is
// 0.5. Zero means hard edges.
Tessellator::Tessellator(float pixels_per_point, const TessellationSettings& settings, PixelSize font_texture,
                         std::vector<texture_atlas::DiscSprite> discs)
    : pixels_per_point_(pixels_per_point),
      settings_(settings),
      font_texture_(font_texture),
      discs_(std::move(discs)),
      feathering_(settings.feathering ? settings.feathering_width / pixels_per_point : 0) {}

void Tessellator::tessellate_clip_shape(const Rect& clip, const Shape& shape, std::vector<ClipPrimitive>& out) {
  if (!clip.positive()) return;
  // Lists are opened here, not in the visitor, so that each member can get a mesh with its own
  // texture and custom paints can become primitives.
  if (const auto* list = std::get_if<shape::List>(&shape.what)) {
    for (const Shape& each : *list) tessellate_clip_shape(clip, each, out);
    return;
  }
  // This also ends the current mesh: the next shape finds no mesh at the back and starts a new
  // one, which keeps the paint order.
  if (const auto* paint = std::get_if<CustomPaint>(&shape.what)) {
    out.push_back({clip, *paint});
    return;
  }

  // Must come before text_target() and before any culling, as both read clip_.
  clip_ = clip;
  std::vector<EmojiQuad> emoji;
  if (const auto* text = std::get_if<shape::TextSpec>(&shape.what)) emoji = collect_emoji_quads(*text, text_target());
  Mesh& mesh = mesh_for(clip, shape.texture(), out);
  tessellate_shape(shape, mesh);
  // Added after the text's own mesh. out may grow here, so mesh must not be used from this point
  // on.
  append_emoji_quads(emoji, clip, out);
}

void Tessellator::tessellate_shape(const Shape& shape, Mesh& out) {
  std::visit([&](const auto& what) { tessellate(what, out); }, shape.what);
}

void Tessellator::tessellate_segment(Vec2 a, Vec2 b, const LineStyle& line, Mesh& out) {
  tessellate(shape::SegmentSpec{a, b, centred(line)}, out);
}

// A coarse test on whole bounds. Shapes that reach into the clip are kept complete; nothing is cut
// at its edge.
bool Tessellator::culled(const Rect& bounds) const {
  return settings_.coarse_culling && !bounds.intersects(clip_);
}

TextTarget Tessellator::text_target() const {
  return {pixels_per_point_, clip_, font_texture_, settings_.coarse_culling, settings_.snap_text};
}

void Tessellator::tessellate(std::monostate, Mesh&) {}

// Puts all members into one mesh whatever their textures. tessellate_clip_shape never gets here,
// because it opens lists itself.
void Tessellator::tessellate(const shape::List& list, Mesh& out) {
  for (const Shape& each : list) tessellate_shape(each, out);
}

void Tessellator::tessellate(const CustomPaint&, Mesh&) {
  // A custom paint has no triangles, so tessellate_clip_shape must take it out first. With asserts
  // disabled it draws nothing.
  assert(!"Shape::Callback passed to Tessellator");
}

void Tessellator::tessellate(const shape::CircleSpec& circle, Mesh& out) {
  const auto& [center, radius, fill, line] = circle;
  if (radius <= 0) return;
  // Tests the centre against a grown clip. That may keep a circle just off a corner of the clip,
  // but drops none that touches it.
  if (settings_.coarse_culling && !clip_.grown(radius + line.width).contains(center)) return;

  Colour inside = fill;
  if (settings_.disc_sprites && fill != CLEAR) {
    constexpr float ROOM = 1.1892071f;  // the fourth root of 2: halfway to the next disc
    const float radius_px = radius * pixels_per_point_;
    // Takes the first disc that is large enough, so the list should run from small to large. A
    // disc of radius 8 serves circles up to about 6.7 pixels.
    const auto disc = std::ranges::find_if(discs_, [&](const auto& d) { return radius_px * ROOM <= d.radius; });
    if (disc != discs_.end()) {
      // The sprite's width scaled by wanted radius over disc radius, then turned into points: 6
      // pixels from a disc of radius 8 and width 18, at 2 pixels per point, gives 6.75.
      const float side = radius_px * disc->width / (pixels_per_point_ * disc->radius);
      out.add_textured_rect(Rect::around(center, {side, side}), disc->uv, fill);
      if (!is_drawn(line)) return;
      // The sprite has already drawn the inside, so the path below adds only the outline. Filling
      // again would darken a translucent colour.
      inside = CLEAR;
    }
  }
  scratch_path_.points.clear();
  scratch_path_.add_circle_points(center, radius);
  fill_and_outline(inside, outside(line), true, out);
}

void Tessellator::tessellate(const shape::EllipseSpec& ellipse, Mesh& out) {
  const auto& [center, radii, fill, line] = ellipse;
  // Both radii must be positive, since ellipse_loop divides by radii.x.
  if (radii.x <= 0 || radii.y <= 0) return;
  if (settings_.coarse_culling && !clip_.grown(radii.x + line.width, radii.y + line.width).contains(center)) return;
  scratch_path_.points.clear();
  scratch_path_.add_loop(ellipse_loop(ellipse, pixels_per_point_));
  fill_and_outline(fill, outside(line), true, out);
}

void Tessellator::tessellate(const shape::SegmentSpec& segment, Mesh& out) {
  const auto& [from, to, outline] = segment;
  // The bounds of a level or upright segment have no area until they are grown.
  if (outline.empty() || culled(bounds_of(std::array{from, to}).grown(outline.width))) return;
  scratch_path_.points.clear();
  scratch_path_.add_segment(from, to);
  stroke_path_points(feathering_, scratch_path_, false, outline, out);
}

void Tessellator::tessellate(const shape::PolylineSpec& line, Mesh& out) {
  if (line.points.size() < 2 || (line.fill == CLEAR && line.outline.empty())) return;
  if (culled(bounds_of(line.points).grown(line.outline.width / 2))) return;
  tessellate_points(line.points, line.closed, line.fill, line.outline, out);
}

void Tessellator::tessellate(const bezier::QuadraticBezier& curve, Mesh& out) {
  if (curve.fill == CLEAR && curve.outline.empty()) return;
  if (culled(curve.bounding_rect().grown(curve.outline.width / 2))) return;
  tessellate_points(curve.flatten(settings_.curve_tolerance), curve.closed, curve.fill, curve.outline, out);
}

void Tessellator::tessellate(const bezier::CubicBezier& curve, Mesh& out) {
  if (curve.fill == CLEAR && curve.outline.empty()) return;
  if (culled(curve.bounding_rect().grown(curve.outline.width / 2))) return;
  // One curve can yield several runs of points, each filled and outlined by itself.
  for (const auto& points : curve.flatten_closed(settings_.curve_tolerance, settings_.curve_epsilon))
    tessellate_points(points, curve.closed, curve.fill, curve.outline, out);
}

void Tessellator::tessellate(const RectangleSpec& rectangle, Mesh& out) {
  const LineStyle& line = rectangle.line;
  Rect rect = rectangle.rect;
  // Drops inverted rectangles. One with a side of exactly zero goes on and is handled as a sliver
  // if there is feathering.
  if (culled(rect.grown(line.width)) || rect.min.x > rect.max.x || rect.min.y > rect.max.y) return;
  // With infinite sides the centre would be infinity minus infinity, which is NaN.
  rect = {{std::max(rect.min.x, -FURTHEST), std::max(rect.min.y, -FURTHEST)},
          {std::min(rect.max.x, FURTHEST), std::min(rect.max.y, FURTHEST)}};

  shape::CornerRadii corners = rectangle.corners;
  float feathering = feathering_;
  if (rectangle.blur > feathering) {
    // Kept 0.1 below the shorter side, so blur alone does not lead to a sliver: 100 by 50 allows
    // 49.9. The outer max stops it going negative for tiny rectangles.
    const float blur = std::max(0.f, std::min(rectangle.blur, std::min(rect.width(), rect.height()) - 0.1f));
    // Corners widen with the blur: radius 4 with a blur of 10 becomes 9.
    corners = {corners.nw + blur / 2, corners.ne + blur / 2, corners.sw + blur / 2, corners.se + blur / 2};
    // The cap may have pushed the blur below the usual feathering, which then still applies.
    feathering = std::max(feathering, blur);
  }
  // If the soft edge is wider than the rectangle, draw a line of the rectangle's thickness along its middle.
  const Vec2 center = rect.center();
  // Width is tested first, so a rectangle too small both ways becomes an upright line.
  if (feathering > rect.width())
    return tessellate_sliver({center.x, rect.min.y}, {center.x, rect.max.y}, rect.width(), rectangle, feathering, out);
  if (feathering > rect.height())
    return tessellate_sliver({rect.min.x, center.y}, {rect.max.x, center.y}, rect.height(), rectangle, feathering, out);

  rounded_rect_path(scratch_points_, rect, corners);
  scratch_path_.points.clear();
  scratch_path_.add_loop(scratch_points_);
  // A uv rectangle without width or height means a plain fill.
  const bool is_picture = rectangle.uv.width() != 0 && rectangle.uv.height() != 0;  // negative: mirrored
  if (is_picture)
    fill_path_textured(feathering, scratch_path_, rectangle.fill, rectangle.texture, rect, rectangle.uv, out);
  else
    fill_path(scratch_path_, feathering, rectangle.fill, outside(line), out);
  stroke_path_points(feathering, scratch_path_, true, outside(line), out);
}

void Tessellator::tessellate(const shape::TextSpec& text, Mesh& out) {
  // Drawn first, so that the frame lies under the text.
  if (settings_.debug_text_rects)
    tessellate(RectangleSpec{.rect = text.galley->rect.moved(text.pos).grown(0.5f),
                             .corners = shape::CornerRadii::same(2),
                             .line = TEXT_MARK},
               out);
  tessellate_text(text, text_target(), out);
}

void Tessellator::tessellate(const Mesh& mesh, Mesh& out) {
  // A single bad index drops the whole mesh: with 3 vertices, an index of 3 is already too large.
  if (settings_.validate_meshes && !has_sound_indices(mesh)) return;
  if (culled(bounds_of(mesh))) return;
  out.append_ref(mesh);
}

void Tessellator::tessellate_points(std::span<const Vec2> points, bool closed, Colour fill, const PathStyle& outline,
                                    Mesh& out) {
  // Flattened curves arrive here without a check of their length.
  if (points.size() < 2) return;
  scratch_path_.points.clear();
  // closed must match between path and stroke: a loop also has an edge from the last point to the
  // first, an open line has ends. The fill is drawn either way.
  if (closed)
    scratch_path_.add_loop(points);
  else
    scratch_path_.add_polyline(points);
  fill_and_outline(fill, outline, closed, out);
}

// Expects scratch_path_ to be built already. The fill goes first so that the outline is painted
// over it.
void Tessellator::fill_and_outline(Colour fill, const PathStyle& outline, bool closed, Mesh& out) {
  fill_path(scratch_path_, feathering_, fill, outline, out);
  stroke_path_points(feathering_, scratch_path_, closed, outline, out);
}

void Tessellator::tessellate_sliver(Vec2 from, Vec2 to, float thickness, const RectangleSpec& rectangle,
                                    float feathering, Mesh& out) {
  // tessellate_segment takes its feathering from the member, so the wider one is lent to it and
  // put back below. A return in between would blur all later shapes.
  const float usual = std::exchange(feathering_, feathering);
  if (rectangle.fill != CLEAR) tessellate_segment(from, to, {thickness, rectangle.fill}, out);
  // The two long sides fall together on the middle line, so the outline is drawn twice.
  if (is_drawn(rectangle.line))
    for (int side = 0; side < 2; ++side) tessellate_segment(from, to, rectangle.line, out);
  feathering_ = usual;
}

// The order of the steps matters: frames are made from the real clips, then clips may be widened,
// and empty primitives go last.
std::vector<ClipPrimitive> tessellate_shapes(Tessellator& pass, std::span<const ClipShape> shapes) {
  std::vector<ClipPrimitive> primitives;
  for (const auto& [clip, shape] : shapes) pass.tessellate_clip_shape(clip, shape, primitives);

  if (pass.settings_.debug_clip_rects) {
    // The clip of the last shape would otherwise cull frames that lie elsewhere.
    pass.clip_ = Rect::everything();
    std::vector<ClipPrimitive> marked;
    for (ClipPrimitive& primitive : primitives) {
      Mesh frame;
      // Reads the clip before the primitive is moved from. The frame follows its primitive to be
      // painted on top, with an unlimited clip because its line lies outside the marked one.
      pass.tessellate(RectangleSpec{.rect = primitive.clip, .line = CLIP_MARK}, frame);
      marked.push_back(std::move(primitive));
      marked.push_back({Rect::everything(), std::move(frame)});
    }
    primitives = std::move(marked);
  }
  if (pass.settings_.debug_ignore_clips)
    for (ClipPrimitive& primitive : primitives) primitive.clip = Rect::everything();

  // mesh_for opens a mesh before the shape is culled, so some are still empty here. Custom paints
  // stay as long as their clip has an area.
  std::erase_if(primitives, [](const ClipPrimitive& item) {
    const Mesh* mesh = std::get_if<Mesh>(&item.primitive);
    return !item.clip.positive() || (mesh && mesh->empty());
  });
  return primitives;
}

}
