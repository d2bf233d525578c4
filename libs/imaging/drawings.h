#pragma once

#include <cstdint>
#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"
#include "imaging/svg.h"

namespace lottie {
struct Animation;
}

// The functions of the modules that draw SVG and Lottie files. Private to this library: call draw_svg and
// lottie::render.
namespace imaging {

using DrawSvg = Result<Picture>(std::string_view document, Box within);
using RenderLottie = Result<Picture>(const lottie::Animation&, double frame, uint32_t size);

namespace in_module {
DrawSvg draw_svg;
RenderLottie render;
}

}
