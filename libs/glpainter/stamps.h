#pragma once

#include <optional>
#include <span>

#include "glpainter/pieces.h"

namespace glpainter {

// Calculates the pixels of a place that shows only one colour and, texel for pixel, a picture that has just been
// uploaded, for example the next one of a sticker. A software renderer would wake all its threads and filter every
// texel for the same result. None: the place shows something else.
std::optional<drawcore::RgbaImage> stamp(const PixelRect& place, std::span<const drawcore::ClipPrimitive>,
                                         std::span<const Piece>, const drawcore::TextureDelta&, float pixels_per_point);

}
