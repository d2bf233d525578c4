#pragma once

#include "drawcore/textures.h"

namespace glpainter {

// Pictures come multiplied with their alpha as sRGB bytes but are filtered as light. Where they are half transparent
// the two disagree, and edges would glow: these are the bytes to filter.
bool has_soft_edges(const drawcore::RgbaImage&);
drawcore::RgbaImage weighted_as_light(drawcore::RgbaImage);

}
