#include "glpainter/cores.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

namespace glpainter {
namespace {

using drawcore::Mesh, drawcore::Vertex;
using toolkit::Rect, toolkit::Vec2;

constexpr float SAME = 0.01f;  // pixels

// The shape's corners in order, in pixels. In a fill with a soft edge, every second vertex is a corner; a sharp one is
// a quad. Empty: the piece is neither, or has more than one colour.
std::vector<Vec2> corners_of(const Mesh& mesh, float scale, const Piece& piece) {
  const Vertex* vertices = mesh.vertices.data() + piece.first_vertex;
  const uint32_t count = piece.vertex_count / 2;
  const bool quad = piece.vertex_count == 4 && piece.index_count == 6;
  const bool soft = count >= 4 && piece.vertex_count % 2 == 0 && piece.index_count == 9 * count - 6;
  if (!quad && !soft) return {};
  for (uint32_t i = 0; i < piece.vertex_count; i += quad ? 1 : 2)
    if (vertices[i].colour != vertices[0].colour) return {};

  std::vector<Vec2> corners;
  if (quad)
    for (const int corner : {0, 1, 3, 2}) corners.push_back(vertices[corner].pos * scale);
  else
    for (uint32_t i = 0; i < count; ++i) corners.push_back(vertices[2 * i].pos * scale);
  return corners;
}

bool is_concave(const std::vector<Vec2>& corners) {
  bool left = false, right = false;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vec2 a = corners[i], b = corners[(i + 1) % corners.size()], c = corners[(i + 2) % corners.size()];
    const float turn = (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x);
    left |= turn < -SAME;
    right |= turn > SAME;
  }
  return left && right;
}

struct Span {
  float from = 1e9f, to = -1e9f;
  Span cut(Span other) const { return {std::max(from, other.from), std::min(to, other.to)}; }
};

// The span of one side along the other axis: from the corners at which `across` is `at`.
Span side(const std::vector<Vec2>& corners, float Vec2::* across, float at, float Vec2::* along) {
  Span span;
  for (const Vec2 corner : corners)
    if (std::abs(corner.*across - at) < SAME)
      span = {std::min(span.from, corner.*along), std::max(span.to, corner.*along)};
  return span;
}

// A pixel belongs to the fill if its middle does.
PixelRect pixels_within(Span x, Span y) {
  const auto first = [](float edge) { return int(std::clamp(std::ceil(edge - 0.5f - SAME), -1e9f, 1e9f)); };
  const auto end = [](float edge) { return int(std::clamp(std::floor(edge + 0.5f + SAME), -1e9f, 1e9f)); };
  return {first(x.from), first(y.from), end(x.to), end(y.to)};
}

PixelRect box_of_triangle(const Mesh& mesh, float scale, uint32_t first_index) {
  Rect box = Rect::nothing();
  for (const uint32_t index : std::span(mesh.indices).subspan(first_index, 3))
    box = box.united({mesh.vertices[index].pos * scale, mesh.vertices[index].pos * scale});
  box = box.grown(1);
  return pixels_within({box.min.x, box.max.x}, {box.min.y, box.max.y});
}

// The free place inside an outline or a shadow's rim. For each triangle that reaches into it, the side is cut off that
// costs the least area.
PixelRect hole_of(const Mesh& mesh, float scale, const Piece& piece) {
  PixelRect hole = piece.box;
  for (uint32_t i = 0; i < piece.index_count && !hole.empty(); i += 3) {
    const PixelRect taken = box_of_triangle(mesh, scale, piece.first_index + i);
    if (!taken.touches(hole)) continue;
    const auto [left, top, right, bottom] = hole;
    const PixelRect rests[] = {{taken.right, top, right, bottom},
                               {left, taken.bottom, right, bottom},
                               {left, top, taken.left, bottom},
                               {left, top, right, taken.top}};
    hole = std::ranges::max(rests, {}, &PixelRect::area);
  }
  return hole;
}

}

// In a convex shape, everything between two opposite sides is filled.
void find_cores(const Mesh& mesh, float scale, Piece& piece) {
  const std::vector<Vec2> corners = corners_of(mesh, scale, piece);
  if (corners.empty() || is_concave(corners)) {
    piece.cores[0] = hole_of(mesh, scale, piece);
    piece.core_colour = {};
    return;
  }
  Rect all = Rect::nothing();
  for (const Vec2 corner : corners) all = all.united({corner, corner});
  const Span x = side(corners, &Vec2::y, all.min.y, &Vec2::x).cut(side(corners, &Vec2::y, all.max.y, &Vec2::x));
  const Span y = side(corners, &Vec2::x, all.min.x, &Vec2::y).cut(side(corners, &Vec2::x, all.max.x, &Vec2::y));
  piece.cores[0] = piece.clip.intersect(pixels_within(x, {all.min.y, all.max.y}));
  piece.cores[1] = piece.clip.intersect(pixels_within({all.min.x, all.max.x}, y));
  piece.core_colour = mesh.vertices[piece.first_vertex].colour;
}

}
