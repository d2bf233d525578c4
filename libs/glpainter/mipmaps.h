#pragma once

#include "drawcore/textures.h"

namespace glpainter {

// The picture at half its size; its bytes are sRGB and are averaged as light.
drawcore::RgbaImage halved(const drawcore::RgbaImage&);

}
