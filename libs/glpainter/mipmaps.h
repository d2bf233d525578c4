#pragma once

#include "drawcore/textures.h"

namespace glpainter {

// The picture at half its size. Its sRGB values are converted to linear light for averaging.
drawcore::RgbaImage halved(const drawcore::RgbaImage&);

}
