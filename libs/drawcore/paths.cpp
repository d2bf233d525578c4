/*
 * Turns outlines into triangles with soft or sharp edges. The add functions of PointPath give each
 * point a normal, scaled so that moving all points by d normals moves the edges by d; the fill and
 * stroke functions then place their vertices along these normals and append them to the mesh. With
 * feathering, an edge fades to transparent over that distance; without it, simpler variants make
 * fewer vertices. Where the outside matters to a stroke, it is the side to which the normals
 * point.
 */
#include "drawcore/paths.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

namespace drawcore::tessellator {
namespace {

using toolkit::Rect, toolkit::Vec2;

constexpr Colour CLEAR{};
// A named object, because Ink keeps a reference to its source, which therefore must outlive it.
const LineColour NO_LINE = CLEAR;

// A vector without length stays zero instead of becoming NaN, and borrow_direction recognises
// repeated points by that.
Vec2 normalised(Vec2 v) {
  const float length = std::hypot(v.x, v.y);
  return length > 0 ? v / length : v;
}
// A quarter turn: heading right, (1, 0), gives (0, -1), which is up where y grows downwards. So
// the normals of a path that runs clockwise on the screen point outwards.
constexpr Vec2 turned(Vec2 v) {
  return {v.y, -v.x};
}
Vec2 normal_of(Vec2 from, Vec2 to) {
  return turned(normalised(to - from));
}
constexpr float squared(Vec2 v) {
  return v.x * v.x + v.y * v.y;
}

// N + 1 unit vectors from +x towards +y; the last repeats the first.
template <int N> std::span<const Vec2> unit_circle() {
  // Calculated once for each N, at its first use. Rounding to six places makes the points on the
  // axes exact, where the cosine of a right angle would otherwise leave a tiny remainder.
  static const auto points = [] {
    std::array<Vec2, N + 1> made;
    for (int k = 0; k < N; ++k) {
      const double angle = 2 * std::numbers::pi * k / N;
      made[size_t(k)] = {float(std::round(std::cos(angle) * 1e6) / 1e6),
                         float(std::round(std::sin(angle) * 1e6) / 1e6)};
    }
    // Lets the last quarter be cut out as one unbroken run, up to and including the point at +x.
    made[N] = made[0];
    return made;
  }();
  return points;
}

// More points as the radius grows, so that the corners of the polygon stay unnoticed.
std::span<const Vec2> circle_for(float radius) {
  if (radius <= 2) return unit_circle<8>();
  if (radius <= 5) return unit_circle<16>();
  if (radius < 18) return unit_circle<32>();
  if (radius < 50) return unit_circle<64>();
  return unit_circle<128>();
}

// A repeated point has no direction of its own, so it gets its neighbour's.
void borrow_direction(Vec2& before, Vec2& after) {
  if (before == Vec2{})
    before = after;
  else if (after == Vec2{})
    after = before;
}

Rect bounds_of(std::span<const NormalPoint> points, float margin) {
  Rect bounds = Rect::nothing();
  for (const NormalPoint& point : points) bounds = bounds.united({point.pos, point.pos});
  return bounds.grown(margin);
}

// The colour for each vertex: plain, or calculated by a function.
struct Ink {
  const LineColour& source;
  Rect bounds;

  // `bounds` matters for a calculated colour only, so callers leave it empty for a plain one and
  // save the work.
  Colour at(Vec2 pos) const {
    if (const Colour* solid = std::get_if<Colour>(&source)) return *solid;
    return (*std::get<std::shared_ptr<const ColourByPosition>>(source))(bounds, pos);
  }
};

// How far a corner must move so that its edges move by one. If an edge turns right back, there is no such point.
Vec2 miter(Vec2 middle) {
  // This is the squared length, so the result is longer the sharper the corner is. At a right
  // angle the normals (0, -1) and (1, 0) have the mean (0.5, -0.5) with the square 0.5, which
  // gives (1, -1): both edges move by one.
  const float length = squared(middle);
  return length > 0 ? middle / length : middle;
}

// The path with its normals outward, whichever way it ran.
std::span<const NormalPoint> clockwise(const PointPath& path, std::vector<NormalPoint>& turned_round) {
  // Twice the signed area, with the edge from the last point to the first included. It is positive
  // for a path that is clockwise on the screen, whose normals point outwards already.
  double area = 0;
  Vec2 previous = path.points.empty() ? Vec2{} : path.points.back().pos;
  for (const auto& [pos, normal] : path.points) {
    area += double(previous.x * pos.y - previous.y * pos.x);
    previous = pos;
  }
  if (area >= 0) return path.points;
  // The result refers either to the path or to this list, so both must live as long as it is used.
  // Reversing the order alone would leave the normals pointing inwards.
  turned_round.assign(path.points.rbegin(), path.points.rend());
  for (NormalPoint& point : turned_round) point.normal = -point.normal;
  return turned_round;
}

void add_triangle(Mesh& mesh, uint32_t a, uint32_t b, uint32_t c) {
  mesh.indices.insert(mesh.indices.end(), {a, b, c});
}

// Fills the inside, and adds a band around it that fades outwards. `inner` and `outer` make the vertices.
template <class Inner, class Outer>
void fill_feathered(const PointPath& path, float feathering, Mesh& mesh, Inner inner, Outer outer) {
  std::vector<NormalPoint> turned_round;
  const auto points = clockwise(path, turned_round);
  const auto count = uint32_t(points.size());
  mesh.make_room(9 * count, 2 * count);
  // Vertices alternate: point i has its inner one at in + 2i and its outer one at out + 2i. The
  // triangles may name them before they are pushed below.
  const auto in = uint32_t(mesh.vertices.size()), out = in + 1;
  // A fan from the first inner vertex, which covers the inside of a convex outline.
  for (uint32_t i = 2; i < count; ++i) add_triangle(mesh, in + 2 * (i - 1), in, in + 2 * i);
  // i0 starts at the last point, so the band closes on itself without a special case. An empty
  // path skips the loop.
  for (uint32_t i1 = 0, i0 = count - 1; i1 < count; i0 = i1++) {
    // Half of the soft edge lies inside the outline and half outside, so the shape seems neither
    // larger nor smaller.
    const Vec2 half = points[i1].normal * (feathering / 2);
    mesh.vertices.push_back(inner(points[i1].pos - half));
    mesh.vertices.push_back(outer(points[i1].pos + half));
    add_triangle(mesh, in + 2 * i1, in + 2 * i0, out + 2 * i0);
    add_triangle(mesh, out + 2 * i0, out + 2 * i1, in + 2 * i1);
  }
}

template <class Make> void fill_sharp(const PointPath& path, Mesh& mesh, Make vertex) {
  const auto count = uint32_t(path.points.size());
  mesh.make_room(3 * count, count);
  const auto first = uint32_t(mesh.vertices.size());
  // The vertices lie on the path itself and the normals aren't used, so the direction of the path
  // doesn't matter here.
  for (const NormalPoint& point : path.points) mesh.vertices.push_back(vertex(point.pos));
  for (uint32_t i = 2; i < count; ++i) add_triangle(mesh, first, first + i - 1, first + i);
}

// A line has `rails` vertices at each point. This connects those of two points by triangles.
void join(Mesh& mesh, uint32_t a, uint32_t b, uint32_t rails) {
  // Two triangles for each gap between rails: 3 rails take 12 indices and 4 rails take 18, which
  // is what the callers reserve for each point.
  for (uint32_t rail = 0; rail + 1 < rails; ++rail) {
    add_triangle(mesh, a + rail, a + rail + 1, b + rail);
    add_triangle(mesh, a + rail + 1, b + rail, b + rail + 1);
  }
}

// For a line thinner than its own soft edge: one row of faded vertices between two transparent ones.
void stroke_thin(std::span<const NormalPoint> points, bool closed, float feathering, float width, const Ink& ink,
                 Mesh& mesh) {
  // The line can't get narrower than its soft edge, so it gets fainter instead: a width of 0.5
  // with a feathering of 1 is drawn at half strength.
  const float fade = width / feathering;
  // A plain colour that fades to nothing would add invisible triangles.
  if (const Colour* solid = std::get_if<Colour>(&ink.source); solid && solid->scaled(fade) == CLEAR) return;
  const auto count = uint32_t(points.size());
  mesh.make_room(12 * count, 3 * count);
  const auto first = uint32_t(mesh.vertices.size());
  for (uint32_t i1 = 0, i0 = count - 1; i1 < count; i0 = i1++) {
    const auto& [pos, normal] = points[i1];
    mesh.vertices.push_back({pos + normal * feathering, {}, CLEAR});
    mesh.vertices.push_back({pos, {}, ink.at(pos).scaled(fade)});
    mesh.vertices.push_back({pos - normal * feathering, {}, CLEAR});
    // At i1 = 0 the partner is the last point, and an open line must not be joined to that.
    if (closed || i1 > 0) join(mesh, first + 3 * i0, first + 3 * i1, 3);
  }
}

void stroke_thick(std::span<const NormalPoint> points, bool closed, float feathering, float width, const Ink& ink,
                  Mesh& mesh) {
  // Distances of the rails from the middle: a width of 3 with a feathering of 1 is solid up to 1
  // and gone at 2.
  const float inner = (width - feathering) / 2, outer = (width + feathering) / 2;
  const auto count = uint32_t(points.size());
  // The extra 12 indices are for the two ends of an open line, two triangles each.
  mesh.make_room(18 * count + 12, 4 * count);
  const auto first = uint32_t(mesh.vertices.size());
  for (uint32_t i1 = 0, i0 = count - 1; i1 < count; i0 = i1++) {
    const auto& [pos, normal] = points[i1];
    const bool starts = !closed && i1 == 0, ends = !closed && i1 == count - 1;
    // Turning the normal once more gives the direction backwards along the line. The transparent
    // vertices thus move out past the start, and with the opposite sign past the end, so that the
    // ends fade too.
    const Vec2 beyond = turned(normal) * (starts ? feathering : ends ? -feathering : 0);
    mesh.vertices.push_back({pos + normal * outer + beyond, {}, CLEAR});
    for (const float rail : {inner, -inner})
      mesh.vertices.push_back({pos + normal * rail, {}, ink.at(pos + normal * rail)});
    mesh.vertices.push_back({pos - normal * outer + beyond, {}, CLEAR});

    const uint32_t a = first + 4 * i0, b = first + 4 * i1;
    if (!starts) join(mesh, a, b, 4);
    // Fills the soft end between the two solid vertices and the two transparent ones that were
    // moved beyond them.
    if (starts || ends) {
      add_triangle(mesh, b, b + 1, b + 2);
      add_triangle(mesh, b, b + 2, b + 3);
    }
  }
}

void stroke_sharp(std::span<const NormalPoint> points, bool closed, float width, const Ink& ink, Mesh& mesh) {
  const auto count = uint32_t(points.size());
  mesh.make_room(6 * count, 2 * count);
  const auto first = uint32_t(mesh.vertices.size());
  const uint32_t around = 2 * count;
  for (uint32_t i = 0; i < (closed ? count : count - 1); ++i) {
    // The remainder leads the last segment of a closed line back to the first point: with 4
    // points, segment 3 uses the vertices 6, 7, 0 and 1.
    const auto corner = [&](uint32_t k) { return first + (2 * i + k) % around; };
    add_triangle(mesh, corner(0), corner(1), corner(2));
    add_triangle(mesh, corner(2), corner(1), corner(3));
  }
  for (const auto& [pos, normal] : points)
    for (const float side : {width / 2, -width / 2})
      mesh.vertices.push_back({pos + normal * side, {}, ink.at(pos + normal * side)});
}

}

void PointPath::add_segment(Vec2 a, Vec2 b) {
  const Vec2 normal = normal_of(a, b);
  points.push_back({a, normal});
  points.push_back({b, normal});
}

void PointPath::add_polyline(std::span<const Vec2> line) {
  const size_t count = line.size();
  assert(count >= 2);
  // Two points have no corner between them, so both get the normal of the one segment.
  if (count == 2) return add_segment(line[0], line[1]);

  Vec2 before = normal_of(line[0], line[1]);
  points.push_back({line[0], before});
  for (size_t i = 1; i + 1 < count; ++i) {
    Vec2 after = normal_of(line[i], line[i + 1]);
    borrow_direction(before, after);
    const Vec2 middle = (before + after) / 2;
    // At exactly a right angle the square is 0.5 and the miter is kept. Beyond that, two points
    // are put at the same position with different normals, each between an edge and the tip, and
    // the stroke gets a flat corner.
    if (squared(middle) < 0.5f) {  // sharper than a right angle: a miter would stick out, so the corner is cut
      const Vec2 tip = normalised(middle);
      for (const Vec2 side : {(before + tip) / 2, (after + tip) / 2}) points.push_back({line[i], side / squared(side)});
    } else {
      points.push_back({line[i], miter(middle)});
    }
    before = after;
  }
  points.push_back({line[count - 1], normal_of(line[count - 2], line[count - 1])});
}

void PointPath::add_loop(std::span<const Vec2> loop) {
  const size_t count = loop.size();
  assert(count >= 2);
  points.reserve(points.size() + count);
  // Starts with the closing edge, so the first corner is treated like the others. Each corner
  // gives exactly one point here, however sharp it is.
  Vec2 before = normal_of(loop[count - 1], loop[0]);
  for (size_t i = 0; i < count; ++i) {
    Vec2 after = normal_of(loop[i], loop[i + 1 < count ? i + 1 : 0]);
    borrow_direction(before, after);
    const Vec2 middle = (before + after) / 2;
    points.push_back({loop[i], miter(middle)});
    before = after;
  }
}

void PointPath::add_circle_points(Vec2 center, float radius) {
  // The circle's last point repeats its first, and so does the path's. The unit vectors serve as
  // normals without any scaling.
  for (const Vec2 unit : circle_for(radius)) points.push_back({center + unit * radius, unit});
}

void add_quarter_circle(std::vector<Vec2>& list, Vec2 center, float radius, float quadrant) {
  // A corner without a radius is a single point.
  if (radius <= 0) {
    list.push_back(center);
    return;
  }
  assert(quadrant < 4);
  const auto circle = circle_for(radius);
  const size_t quarter = (circle.size() - 1) / 4;
  // Quadrants count from +x towards +y, so 0 is the bottom right. A radius of 10 uses 32 steps:
  // quadrant 2 takes the points 16 to 24, with both ends.
  const auto first = size_t(std::max(quadrant, 0.f)) * quarter;
  for (const Vec2 unit : circle.subspan(first, quarter + 1)) list.push_back(center + unit * radius);
}

void rounded_rect_path(std::vector<Vec2>& list, const Rect& rect, const shape::CornerRadii& corners) {
  list.clear();
  const auto& [min, max] = rect;
  const float width = rect.width(), height = rect.height();
  // Two corners must fit on each side, so a radius of 50 in a rectangle of 100 by 20 is cut to 10.
  // Negative radii become 0.
  const float most = std::min(width / 2, height / 2);
  const auto fitting = [most](float radius) { return std::max(0.f, std::min(radius, most)); };
  const float nw = fitting(corners.nw), ne = fitting(corners.ne), sw = fitting(corners.sw), se = fitting(corners.se);
  if (nw == 0 && ne == 0 && sw == 0 && se == 0) {
    list.insert(list.end(), {min, {max.x, min.y}, max, {min.x, max.y}});
    return;
  }

  // Tolerates rounding errors in the comparisons below, in proportion to the size of the
  // rectangle.
  const float epsilon = std::max(width, height) * std::numeric_limits<float>::epsilon();
  // If no straight edge is left between two corners, they share a point.
  const auto join_if = [&](bool touching) {
    if (touching) list.pop_back();
  };
  // The corners follow clockwise from the bottom right. After each one, the side leading to the
  // next is tested, and if it has no straight part, the point just added gives way to the first
  // one of the next corner. In a rectangle of 100 by 20 with radii of 10, this happens on the left
  // and on the right. The last test compares with the corner that began the list.
  add_quarter_circle(list, {max.x - se, max.y - se}, se, 0);
  join_if(width <= sw + se + epsilon);
  add_quarter_circle(list, {min.x + sw, max.y - sw}, sw, 1);
  join_if(height <= sw + nw + epsilon);
  add_quarter_circle(list, {min.x + nw, min.y + nw}, nw, 2);
  join_if(width <= nw + ne + epsilon);
  add_quarter_circle(list, {max.x - ne, min.y + ne}, ne, 3);
  join_if(height <= ne + se + epsilon);
}

void fill_path(const PointPath& path, float feathering, Colour fill, const PathStyle& outline, Mesh& mesh) {
  if (fill == CLEAR) return;
  const auto inside = [fill](Vec2 pos) { return Vertex{pos, {}, fill}; };
  if (feathering <= 0) return fill_sharp(path, mesh, inside);

  // The edge fades into the outline, which then covers the seam.
  const LineColour& seam = outline.empty() ? NO_LINE : outline.colour;
  const bool plain = std::holds_alternative<Colour>(seam);
  // The same margin as stroke_path_points uses, so a calculated colour matches that of a centred
  // outline at the same place.
  const Ink ink{seam, plain ? Rect{} : bounds_of(path.points, outline.width / 2 + feathering)};
  fill_feathered(path, feathering, mesh, inside, [&](Vec2 pos) { return Vertex{pos, {}, ink.at(pos)}; });
}

void fill_path_textured(float feathering, const PointPath& path, Colour colour, TextureKey texture, const Rect& rect,
                        const Rect& uv, Mesh& mesh) {
  if (colour == CLEAR) return;
  if (mesh.empty()) mesh.texture = texture;
  assert(mesh.texture == texture && "Mixing different textures in the same mesh");
  const auto at = [&](Vec2 pos) {
    // Maps the rectangle's corners to those of uv in proportion, which needs a rectangle with some
    // width and height. Soft edges that reach outside it continue the same slope.
    const Vec2 t = (pos - rect.min) / rect.size();
    return t * uv.max + (Vec2{1, 1} - t) * uv.min;
  };
  const auto inside = [&](Vec2 pos) { return Vertex{pos, at(pos), colour}; };
  if (feathering <= 0) return fill_sharp(path, mesh, inside);
  // The outer vertices keep their place in the texture and lose only their colour.
  fill_feathered(path, feathering, mesh, inside, [&](Vec2 pos) { return Vertex{pos, at(pos), CLEAR}; });
}

void stroke_path_points(float feathering, const PointPath& path, bool closed, const PathStyle& style, Mesh& mesh) {
  const float width = style.width;
  // The stroke functions count segments as points minus one, so they depend on having at least two
  // points.
  if (style.empty() || path.points.size() < 2) return;

  std::vector<NormalPoint> shifted;
  std::span<const NormalPoint> points = path.points;
  // Moves the middle of the line by half its width, so that one edge of it lies on the path. It
  // works on a copy, since the path belongs to the caller.
  if (style.placement != StrokePlacement::Centred) {
    shifted = path.points;
    const float shift = style.placement == StrokePlacement::Outside ? width / 2 : -width / 2;
    for (NormalPoint& point : shifted) point.pos += point.normal * shift;
    points = shifted;
  }
  const bool plain = std::holds_alternative<Colour>(style.colour);
  // Taken from the shifted points, so that a calculated colour spans the line where it is really
  // drawn.
  const Ink ink{style.colour, plain ? Rect{} : bounds_of(points, width / 2 + feathering)};
  if (feathering <= 0)
    stroke_sharp(points, closed, width, ink, mesh);
  else if (width <= feathering)
    stroke_thin(points, closed, feathering, width, ink, mesh);
  else
    stroke_thick(points, closed, feathering, width, ink, mesh);
}

}
