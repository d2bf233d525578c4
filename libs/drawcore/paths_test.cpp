/*
 * Pins down the geometry of paths, fills and strokes by exact point counts, positions and colours.
 * Changing how many vertices a shape gets, or their order, breaks these checks even if the picture
 * looks the same.
 */
#include <doctest/doctest.h>

#include "drawcore/paths.h"

using namespace drawcore;
using namespace drawcore::tessellator;
using toolkit::Vec2;

namespace {

constexpr Vec2 SQUARE[]{{0, 0}, {10, 0}, {10, 10}, {0, 10}};  // clockwise on the screen

PointPath loop(std::span<const Vec2> points) {
  PointPath path;
  path.add_loop(points);
  return path;
}

}

TEST_CASE("paths: corners are mitred, sharp ones cut") {
  PointPath path;
  path.add_polyline(std::array{Vec2{0, 0}, Vec2{10, 0}, Vec2{10, 10}});
  REQUIRE(path.points.size() == 3);
  // The sum of the two edge normals (0, -1) and (1, 0). It is longer than 1, so that an offset
  // corner keeps its distance from both edges.
  CHECK(path.points[1].normal == Vec2{1, -1});
  path.points.clear();
  // The path nearly turns back at (10, 0), so that corner becomes two points: 2 ends + 2 = 4.
  path.add_polyline(std::array{Vec2{0, 0}, Vec2{10, 0}, Vec2{0, 1}});
  CHECK(path.points.size() == 4);
}

TEST_CASE("paths: rounded rectangles") {
  struct {
    float radius;
    size_t points;
  } cases[]{{0, 4}, {10, 36}, {30, 66}};  // 30 is clamped to 25: then two edges have no length
  for (const auto& [radius, points] : cases) {
    std::vector<Vec2> list;
    rounded_rect_path(list, {{0, 0}, {100, 50}}, shape::CornerRadii::same(radius));
    CHECK(list.size() == points);
  }
}

TEST_CASE("fills: a soft band outside, whichever way the path runs") {
  std::vector<Vec2> reversed(std::rbegin(SQUARE), std::rend(SQUARE));
  for (const PointPath& path : {loop(SQUARE), loop(reversed)}) {
    Mesh mesh;
    fill_path(path, 1, {10, 20, 30, 255}, {}, mesh);
    CHECK(mesh.vertices.size() == 8);
    // 2 triangles inside and 2 for each of the 4 edges of the band: 10 * 3 = 30.
    CHECK(mesh.indices.size() == 30);
    toolkit::Rect solid = toolkit::Rect::nothing(), all = solid;
    for (const Vertex& vertex : mesh.vertices) {
      all = all.united({vertex.pos, vertex.pos});
      // Clear vertices are the outer rim of the band. The coloured ones lie half the feathering of
      // 1 inside the path.
      if (vertex.colour.a) solid = solid.united({vertex.pos, vertex.pos});
    }
    CHECK(solid == toolkit::Rect{{0.5f, 0.5f}, {9.5f, 9.5f}});
    CHECK(all == toolkit::Rect{{-0.5f, -0.5f}, {10.5f, 10.5f}});
  }
}

TEST_CASE("strokes: thin lines fade, thick ones have caps") {
  PointPath path;
  path.add_segment({0, 0}, {10, 0});
  Mesh thin;
  stroke_path_points(1, path, false, {0.5f, Colour{200, 100, 0, 255}, StrokePlacement::Centred}, thin);
  // Width 0.5 is half the feathering of 1, so each channel is halved, alpha too: 127.5 becomes
  // 128.
  CHECK(thin.vertices[1].colour == Colour{100, 50, 0, 128});
  CHECK(thin.vertices[0].colour == Colour{});
  Mesh thick;
  stroke_path_points(1, path, false, {3, Colour{200, 100, 0, 255}, StrokePlacement::Centred}, thick);
  CHECK(thick.vertices.size() == 8);
  CHECK(thick.indices.size() == 30);
  // Half the width plus half the feathering is 1.5 + 0.5 = 2 sideways. The cap reaches 1 back from
  // the start.
  CHECK(thick.vertices[0].pos == Vec2{-1, -2});
}
