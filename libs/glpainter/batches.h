#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "glpainter/pieces.h"

namespace glpainter {

// One draw call. On a software renderer a change of state costs as much as ten thousand pixels. So a piece joins an
// earlier batch if nothing that was painted since then lies under it.
struct Batch {
  Ink ink = Ink::Plain;
  drawcore::TextureKey texture;
  drawcore::TextAntialiasing text_mode{};
  PixelRect scissor;
  uint32_t first_index = 0, index_count = 0;
};

struct Ground {
  PixelRect place;
  drawcore::Colour colour;
};

struct DrawList {
  std::vector<Ground> grounds;  // to be filled before the batches
  std::vector<drawcore::Vertex> vertices;
  std::vector<uint32_t> indices;
  std::vector<Batch> batches;
};

struct DrawOptions {
  float pixels_per_point = 1;
  std::optional<drawcore::Colour> background;  // none: the places are cleared already
  bool lists_grounds = false;  // if one colour lies under a whole place, lists it in `grounds` instead of as triangles
};

// Lists what has to be drawn to repaint these places, one after the other.
DrawList build_draw_list(std::span<const drawcore::ClipPrimitive>, std::span<const Piece>,
                         std::span<const PixelRect> places, const DrawOptions&);

}
