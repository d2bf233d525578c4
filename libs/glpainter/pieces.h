#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "drawcore/shape.h"
#include "drawcore/text_mode.h"
#include "glpainter/pixel_rect.h"
#include "glpainter/shaders.h"

namespace glpainter {

// A part of a mesh, such as a filled rectangle, a line of letters or a picture. Frames are compared by their pieces,
// and only those that differ are painted.
struct Piece {
  PixelRect extent;  // the pixels that its triangles may touch
  PixelRect clip;
  PixelRect box;       // the part of the extent within the clip
  uint64_t look = 0;   // a hash of the triangles where they are
  uint64_t shape = 0;  // a hash that stays when the piece is moved by whole pixels
  PixelRect cores[2];  // filled with `core_colour` and nothing else
  drawcore::Colour core_colour;
  Ink ink = Ink::Plain;
  drawcore::TextureKey texture;
  drawcore::TextAntialiasing text_mode{};
  uint32_t item = 0;  // of the frame's primitives
  uint32_t first_vertex = 0, vertex_count = 0, first_index = 0, index_count = 0;

  bool fills(const PixelRect& place) const { return cores[0].contains(place) || cores[1].contains(place); }
  bool hides(const PixelRect& place) const { return core_colour.a == 255 && fills(place); }
  bool shows_in(const PixelRect& place) const {
    return box.touches(place) && !(core_colour == drawcore::Colour{} && fills(place));
  }
};

constexpr uint64_t mix(uint64_t hash, uint64_t word) {
  hash = (hash ^ word) * 0x9E3779B97F4A7C15;
  return hash ^ (hash >> 32);
}

struct FrameScale {
  float pixels_per_point = 1;
  drawcore::PixelSize screen{};
};

// Returns the pieces in paint order. A texture's version shows whether it has changed since an earlier frame. `only`:
// the numbers of the items to cut, in rising order; none: all.
std::vector<Piece> cut_into_pieces(std::span<const drawcore::ClipPrimitive>, FrameScale,
                                   drawcore::TextAntialiasing chosen,
                                   const std::function<uint64_t(drawcore::TextureKey)>& texture_version,
                                   std::optional<std::span<const uint32_t>> only = {});

}
