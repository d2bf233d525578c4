#pragma once

#include <optional>
#include <span>

#include "glpainter/pieces.h"

namespace glpainter {

// The pixels of a place that shows nothing but one colour and a picture which has just come, texel for pixel: the next
// one of a sticker. A software renderer would wake all its threads and filter every texel to the same end.
// None: the place shows something else.
std::optional<drawcore::RgbaImage> stamp(const PixelRect& place, std::span<const drawcore::ClipPrimitive>,
                                         std::span<const Piece>, const drawcore::TextureDelta&, float pixels_per_point);

}
