/*
 * Checks the tessellator through its results: `painted` gives a list of shapes one common clip,
 * runs them through a fresh `Tessellator`, and the cases look at how many primitives come back, at
 * their vertices or at the box that `bounds` draws round them. The last two cases need no
 * tessellator: one scales a nested shape in place, the other turns rectangles in points into pixel
 * viewports.
 */
#include <doctest/doctest.h>

#include "drawcore/tessellator.h"

using namespace drawcore;
using namespace drawcore::shape;
using tessellator::TessellationSettings, tessellator::Tessellator;

namespace {

constexpr Rect SCREEN{{0, 0}, {100, 100}};
constexpr Colour RED{255, 0, 0, 255};

// All shapes get the same clip, so where two neighbours don't merge, the cause is the texture or a
// custom paint between them.
std::vector<ClipPrimitive> painted(std::vector<Shape> shapes, TessellationSettings settings = {},
                                   const Rect& clip = SCREEN) {
  Tessellator pass(1, settings, {1024, 64}, texture_atlas::GlyphAtlas({1024, 32}).disc_sprites());
  std::vector<ClipShape> list;
  for (Shape& shape : shapes) list.push_back({clip, std::move(shape)});
  return tessellate_shapes(pass, list);
}

Rect bounds(const Mesh& mesh) {
  // Starting from a rectangle at the origin would pull (0, 0) into the result; `nothing()` adds no
  // place of its own.
  Rect bounds = Rect::nothing();
  for (const Vertex& vertex : mesh.vertices) bounds = bounds.united({vertex.pos, vertex.pos});
  return bounds;
}

}

TEST_CASE("tessellator: neighbours with one clip and texture share a mesh") {
  const Shape circle{CircleSpec{.center = {50, 50}, .radius = 20, .fill = RED}};
  const Shape picture{
      RectangleSpec{.rect = {{0, 0}, {9, 9}}, .fill = RED, .texture = {TextureKey::User, 3}, .uv = {{0, 0}, {1, 1}}}};
  const Shape paint{CustomPaint{SCREEN, nullptr}};
  CHECK(painted({circle, circle}).size() == 1);
  // The picture's texture differs from the circles', and the circles can't join across it without
  // changing what covers what.
  CHECK(painted({circle, picture, circle}).size() == 3);
  // The list is taken apart in order: its circle joins the one before it, and the paint keeps the
  // last circle separate.
  CHECK(painted({circle, Shape{List{circle, paint}}, circle}).size() == 3);
  // The clip runs from 5 to 5 in x, so it has no width, and even the custom paint is left out.
  CHECK(painted({circle, paint}, {}, {{5, 5}, {5, 9}}).empty());
  CHECK(painted({Shape{RectangleSpec{.rect = SCREEN}}}).empty());
}

TEST_CASE("tessellator: a picture may be turned round as in a mirror") {
  const Shape picture{
      RectangleSpec{.rect = {{0, 0}, {10, 10}}, .fill = RED, .texture = {TextureKey::User, 3}, .uv = {{1, 0}, {0, 1}}}};
  const auto mesh = std::get<Mesh>(painted({picture})[0].primitive);
  REQUIRE(!mesh.vertices.empty());
  // The left edge shows u = 1 and the right edge u = 0, so a vertex at x = 2.5 would need u =
  // 0.75. Vertices outside the rectangle must follow the same line.
  for (const Vertex& vertex : mesh.vertices) CHECK(vertex.uv.x == doctest::Approx(1 - vertex.pos.x / 10));
}

TEST_CASE("tessellator: small circles are pictures, others paths") {
  const auto small =
      std::get<Mesh>(painted({Shape{CircleSpec{.center = {50, 50}, .radius = 3, .fill = RED}}})[0].primitive);
  CHECK(small.vertices.size() == 4);
  // The square is 2.25 wider than the circle's diameter of 6.
  CHECK(bounds(small).width() == doctest::Approx(8.25));
  CHECK(std::get<Mesh>(painted({Shape{CircleSpec{.center = {50, 50}, .radius = 8, .fill = RED}}})[0].primitive)
            .vertices.size() == 66);
}

TEST_CASE("tessellator: slivers, infinite and blurred rectangles") {
  const auto mesh_of = [](RectangleSpec rectangle) {
    return std::get<Mesh>(painted({Shape{std::move(rectangle)}})[0].primitive);
  };
  const Mesh sliver = mesh_of({.rect = {{10, 10}, {10.5f, 50}}, .fill = RED});
  // The rectangle is 10.5 - 10 = 0.5 wide, and its colour is weakened by that same factor.
  CHECK(sliver.vertices[1].colour == RED.scaled(0.5f));
  // Infinite edges are held at ten million on either side, which keeps the vertices finite.
  CHECK(bounds(mesh_of({.rect = {{-INFINITY, 0}, {INFINITY, 10}}, .fill = RED})).width() == doctest::Approx(2e7));
  // A blur of 50 would reach far beyond the rectangle, which is just 20 high. It is held to 9.95,
  // a little under half of that height.
  CHECK(bounds(mesh_of({.rect = {{10, 10}, {50, 30}}, .fill = RED, .blur = 50})).min.x == doctest::Approx(10 - 9.95));
}

TEST_CASE("tessellator: meshes with wild indices are dropped when asked") {
  Mesh wild;
  wild.add_textured_rect({{0, 0}, {5, 5}}, {}, RED);
  // The rectangle's four corners have the indices 0 to 3, so 4 points one past the last vertex.
  wild.indices[3] = 4;
  CHECK(painted({Shape{wild}}, {.validate_meshes = true}).empty());
}

TEST_CASE("shapes: scaled and moved") {
  Shape shape{List{Shape{CircleSpec{{5, 5}, 3, RED, {1, RED}}},
                   Shape{RectangleSpec{.rect = SCREEN, .corners = CornerRadii::same(4), .blur = 4}}}};
  // Scaling comes before moving: the centre (5, 5) becomes (10, 10), then (20, 10). The other
  // order would give (30, 10).
  shape.scale_translate(2, {10, 0});
  const auto& list = std::get<List>(shape.what);
  const auto& circle = std::get<CircleSpec>(list[0].what);
  CHECK(circle.center == Vec2{20, 10});
  CHECK(circle.radius == 6);
  CHECK(circle.line.width == 2);
  const auto& rectangle = std::get<RectangleSpec>(list[1].what);
  CHECK(rectangle.corners.nw == 8);
  // Corner radii grow with the shape, whereas the blur keeps its value.
  CHECK(rectangle.blur == 4);
}

TEST_CASE("pixel viewports stay on the screen") {
  const auto view = [](Rect rect) { return PixelViewport::from_points(rect, 2, {1000, 800}); };
  // Edges are rounded, not sizes: 10.4 and 110.6 become 21 and 221, so the width is 200. The top
  // is 41 and the bottom 80, which gives a height of 39 and leaves 800 - 80 = 720 below.
  CHECK(view({{10.4f, 20.5f}, {110.6f, 40.2f}}) == PixelViewport{21, 41, 720, 200, 39});
  // Negative edges and NaN all end at 0, so the viewport is empty with the whole 800 below it.
  CHECK(view({{-50, -50}, {-10, NAN}}) == PixelViewport{0, 0, 800, 0, 0});
  CHECK(view(Rect::everything()) == PixelViewport{0, 0, 0, 1000, 800});
}
