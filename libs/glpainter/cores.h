#pragma once

#include "drawcore/mesh.h"
#include "glpainter/pieces.h"

namespace glpainter {

// Finds the places that a plain fill covers with one colour, so that nothing under them needs painting. The inside of
// an outline counts as covered with a transparent colour, so that the painter can move what scrolls there.
void find_cores(const drawcore::Mesh&, float pixels_per_point, Piece&);

}
