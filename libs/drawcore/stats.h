#pragma once

#include <cstdint>
#include <span>

#include "drawcore/shape.h"

// How much memory a frame's shapes and meshes take. Only shown to developers.
namespace drawcore::stats {

struct AllocInfo {
  enum Kind : uint8_t { Unset, Homogeneous, Heterogeneous } kind = Unset;
  uint64_t element_size = 0;  // of a homogeneous one
  uint64_t allocations = 0, elements = 0, bytes = 0;
};

struct PaintStats {
  AllocInfo shapes, text_shapes, path_shapes, mesh_shapes, shape_lists;
  uint64_t paint_callbacks = 0;
  AllocInfo text_vertices, text_indices;
  AllocInfo clipped_primitives, vertices, indices;
};

PaintStats paint_stats(std::span<const ClipShape>, std::span<const ClipPrimitive>);

}
