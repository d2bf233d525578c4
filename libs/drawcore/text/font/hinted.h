#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "toolkit/types.h"

struct FT_FaceRec_;

namespace drawcore::text::hinted {

// How much of each cell is covered with ink. A pixel is three cells wide and one high.
struct CoverageImage {
  std::vector<uint8_t> cells;
  int32_t left = 0, top = 0;  // from the pen position on the baseline, y downwards
  int32_t width = 0, height = 0;

  bool empty() const { return cells.empty(); }
  int32_t right() const { return left + width; }
  int32_t bottom() const { return top + height; }
};

// At the size that is set in the font. Empty: there is no outline, or it is too large.
CoverageImage rasterize_glyph(FT_FaceRec_*, uint32_t glyph_id);

// Moved and scaled, unhinted: for pictures put together from several. Places in pixels.
CoverageImage rasterize_glyph(FT_FaceRec_*, uint32_t glyph_id, toolkit::Vec2 scale, toolkit::Vec2 offset);
CoverageImage rasterize_polygon(FT_FaceRec_*, std::span<const toolkit::Vec2>, toolkit::Vec2 scale,
                                toolkit::Vec2 offset);

struct Layer {
  CoverageImage image;
  bool cut = false;  // erases the layers below
};
CoverageImage merge(std::span<const Layer>);

}
