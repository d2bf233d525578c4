#pragma once

#include "drawcore/mesh.h"
#include "glpainter/pieces.h"

namespace glpainter {

// Finds the places that a plain fill covers with one colour, so that what lies under them need not be painted.
// The inside of an outline counts as covered with no colour: what scrolls there can be moved.
void find_cores(const drawcore::Mesh&, float pixels_per_point, Piece&);

}
