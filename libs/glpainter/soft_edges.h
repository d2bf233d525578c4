#pragma once

#include "drawcore/textures.h"

namespace glpainter {

// The colours of pictures are multiplied by alpha as sRGB values, but the graphics card filters them as linear light.
// So half transparent edges would glow. weighted_as_light() converts a picture so that they don't.
bool has_soft_edges(const drawcore::RgbaImage&);
drawcore::RgbaImage weighted_as_light(drawcore::RgbaImage);

}
