/*
 * Appends triangles to a mesh, which is a list of vertices and a list of indices into it with one
 * texture for all. Whatever is appended must have its indices moved past the vertices that are
 * already there.
 */
#include "drawcore/mesh.h"

#include <cassert>
#include <span>
#include <utility>

namespace drawcore {
namespace {

// At least doubles the room, since growing by exactly what is needed would copy the list with every append.
template <class T> void make_room(std::vector<T>& list, size_t more) {
  if (list.capacity() - list.size() < more) list.reserve(std::max(list.size() + more, list.size() * 2));
}

}

void Mesh::append_ref(const Mesh& other) {
  // An empty mesh has no texture of its own to defend, so it takes over the other's.
  if (empty()) texture = other.texture;
  assert(texture == other.texture && "Can't merge Mesh using different textures");

  // Taken before the vertices are added: with 4 present, the other's index 0 becomes 4.
  const auto first = uint32_t(vertices.size());
  make_room(other.indices.size(), other.vertices.size());
  const auto added = indices.insert(indices.end(), other.indices.begin(), other.indices.end());
  for (uint32_t& index : std::span(added, indices.end())) index += first;
  vertices.insert(vertices.end(), other.vertices.begin(), other.vertices.end());
}

void Mesh::make_room(size_t more_indices, size_t more_vertices) {
  // Qualified, because the member hides the function of the same name.
  drawcore::make_room(indices, more_indices);
  drawcore::make_room(vertices, more_vertices);
}

void Mesh::add_textured_rect(const toolkit::Rect& rect, const toolkit::Rect& uv, Colour colour) {
  const auto i = uint32_t(vertices.size());
  // Corners are numbered left to right, then top to bottom; the two triangles share the diagonal
  // from 1 to 2.
  indices.insert(indices.end(), {i, i + 1, i + 2, i + 2, i + 1, i + 3});
  vertices.insert(vertices.end(), {{rect.min, uv.min, colour},
                                   {{rect.max.x, rect.min.y}, {uv.max.x, uv.min.y}, colour},
                                   {{rect.min.x, rect.max.y}, {uv.min.x, uv.max.y}, colour},
                                   {rect.max, uv.max, colour}});
}

}
