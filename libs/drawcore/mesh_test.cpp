/*
 * Checks how meshes are joined, and how colours are multiplied by their alpha.
 */
#include <doctest/doctest.h>

#include "drawcore/mesh.h"

using namespace drawcore;

TEST_CASE("mesh: appended triangles keep pointing at their own vertices") {
  Mesh mesh, other;
  other.texture = {TextureKey::User, 7};
  other.add_textured_rect({{0, 0}, {10, 20}}, {{0, 0}, {1, 1}}, {1, 2, 3, 4});
  // The empty mesh takes the texture here, and the second append has to match it.
  mesh.append_ref(other);
  CHECK(mesh.texture == other.texture);
  mesh.append_ref(other);
  CHECK(mesh.vertices.size() == 8);
  // The second rectangle repeats the first six indices, each raised by its 4 vertices.
  CHECK(mesh.indices == std::vector<uint32_t>{0, 1, 2, 2, 1, 3, 4, 5, 6, 6, 5, 7});
  CHECK(mesh.vertices[1].pos == toolkit::Vec2{10, 0});
  CHECK(mesh.vertices[2].uv == toolkit::Vec2{0, 1});
}

TEST_CASE("colours: premultiplied in linear light") {
  // Half-transparent white becomes 188, not 128, because the halving is done in light. Alpha 0
  // clears the colour and 255 leaves it unchanged.
  struct {
    Colour given, stored;
  } cases[]{
      {{255, 255, 255, 128}, {188, 188, 188, 128}},
      {{255, 0, 0, 1}, {13, 0, 0, 1}},
      {{17, 34, 51, 0}, {0, 0, 0, 0}},
      {{17, 34, 51, 255}, {17, 34, 51, 255}},
      {{128, 10, 0, 128}, {93, 5, 0, 128}},
      {{100, 255, 0, 200}, {89, 229, 0, 200}},
  };
  for (const auto& [c, stored] : cases) {
    const Colour made = colour_from_unmultiplied(c.r, c.g, c.b, c.a);
    CHECK(made.r == stored.r);
    CHECK(made.b == stored.b);
    CHECK(made.a == stored.a);
  }
}
