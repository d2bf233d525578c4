#pragma once

#include <span>

#include "drawcore/text/galley.h"

namespace drawcore::text::text_layout {

void make_meshes(Galley&);

// The glyphs that may show between two places, and a few more, since letters can reach over their neighbours.
std::span<const PlacedGlyph> glyphs_between(const Row&, float left, float right);

// Backgrounds, letters and lines of the part of a row between two places.
RowVisuals make_row_visuals(const TextJob&, const Row&, float pixels_per_point, float left, float right);

}
