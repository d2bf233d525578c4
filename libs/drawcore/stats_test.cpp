/*
 * Checks that paint_stats follows nested lists and keeps its buckets apart.
 */
#include <doctest/doctest.h>

#include "drawcore/stats.h"

using namespace drawcore;
using stats::AllocInfo;

TEST_CASE("paint statistics: nested shapes and meshes count in their own buckets") {
  const Mesh mesh{.indices = {0, 1, 2}, .vertices = std::vector<Vertex>(3)};
  // The outer list holds a mesh and an inner list, which holds a custom paint: two lists, one
  // callback.
  const ClipShape shapes[]{{{}, {shape::List{{mesh}, {shape::List{{shape::CustomPaint{}}}}}}}};
  const ClipPrimitive primitives[]{{{}, mesh}, {{}, mesh}, {{}, shape::CustomPaint{}}};

  const stats::PaintStats counted = stats::paint_stats(shapes, primitives);

  CHECK(counted.shape_lists.allocations == 2);
  CHECK(counted.paint_callbacks == 1);
  CHECK(counted.mesh_shapes.kind == AllocInfo::Heterogeneous);
  // Indices take 4 bytes and vertices 20, hence the mixed kind: 12 + 60 = 72.
  CHECK(counted.mesh_shapes.bytes == 3 * 4 + 3 * 20);
  CHECK(counted.vertices.kind == AllocInfo::Homogeneous);
  CHECK(counted.vertices.elements == 6);
  CHECK(counted.text_shapes.kind == AllocInfo::Unset);
}
