#pragma once

#include <cstdint>
#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"
#include "imaging/svg.h"

namespace lottie {
struct Animation;
}

// What the module with the readers of drawings offers. Private to this library: call draw_svg and lottie::render.
namespace imaging {

struct DrawingModule {
  Result<Picture> (*draw_svg)(std::string_view document, Box within);
  Result<Picture> (*render)(const lottie::Animation&, double frame, uint32_t size);
};

namespace in_module {
Result<Picture> draw_svg(std::string_view document, Box within);
Result<Picture> render(const lottie::Animation&, double frame, uint32_t size);
}

}
