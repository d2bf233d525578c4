/*
 * Adds up the memory held by shapes before tessellation and by the primitives made from them.
 * paint_stats walks both spans; add_shape sorts each shape into buckets and follows nested lists.
 * Some data is counted in two buckets on purpose, so the buckets must not be summed to a total.
 */
#include "drawcore/stats.h"

#include "drawcore/text/galley.h"

namespace drawcore::stats {
namespace {

// Counts a text or a list as one allocation.
void add(AllocInfo& bucket, const auto& run) {
  // sizeof does not evaluate its operand, so this works for an empty run too.
  constexpr uint64_t SIZE = sizeof(*run.data());
  if (bucket.kind == AllocInfo::Unset) bucket = {AllocInfo::Homogeneous, SIZE};
  // Compares sizes, not types. Once mixed, a bucket stays Heterogeneous, and element_size keeps
  // the size of the first run.
  if (bucket.element_size != SIZE) bucket.kind = AllocInfo::Heterogeneous;
  ++bucket.allocations;
  bucket.elements += run.size();
  bucket.bytes += run.size() * SIZE;
}

// Index and vertex runs go into text_shapes and again into buckets of their own. Both the galley
// and its job must exist.
void add_galley(PaintStats& stats, const text::Galley& galley) {
  add(stats.text_shapes, galley.job->text);
  add(stats.text_shapes, galley.rows);
  for (const text::Row& row : galley.rows) {
    add(stats.text_shapes, row.glyphs);
    add(stats.text_shapes, row.mesh.indices);
    add(stats.text_shapes, row.mesh.vertices);
    add(stats.text_indices, row.mesh.indices);
    add(stats.text_vertices, row.mesh.vertices);
  }
}

// Kinds without a branch here, such as circles and rectangles, add nothing.
void add_shape(PaintStats& stats, const Shape& shape) {
  if (const auto* list = std::get_if<shape::List>(&shape.what)) {
    add(stats.shapes, *list);
    add(stats.shape_lists, *list);
    for (const Shape& member : *list) add_shape(stats, member);
  } else if (const auto* path = std::get_if<shape::PolylineSpec>(&shape.what)) {
    add(stats.path_shapes, path->points);
  } else if (const auto* text = std::get_if<shape::TextSpec>(&shape.what)) {
    add_galley(stats, *text->galley);
  } else if (const auto* mesh = std::get_if<Mesh>(&shape.what)) {
    add(stats.mesh_shapes, mesh->indices);
    add(stats.mesh_shapes, mesh->vertices);
  } else if (std::holds_alternative<shape::CustomPaint>(shape.what)) {
    ++stats.paint_callbacks;
  }
}

}

PaintStats paint_stats(std::span<const ClipShape> shapes, std::span<const ClipPrimitive> primitives) {
  PaintStats stats;
  for (const ClipShape& clipped : shapes) add_shape(stats, clipped.shape);
  add(stats.clipped_primitives, primitives);
  for (const ClipPrimitive& clipped : primitives) {
    const auto* mesh = std::get_if<Mesh>(&clipped.primitive);
    // Custom paints have no mesh. They count only as members of the primitives run.
    if (!mesh) continue;
    add(stats.vertices, mesh->vertices);
    add(stats.indices, mesh->indices);
  }
  return stats;
}

}
