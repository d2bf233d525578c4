#pragma once

#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"

namespace imaging {

struct Box {
  float width = 0, height = 0;
};

// Draws the picture as large as fits into the box, in its own proportions. Without a box it gets the size that the
// document names. The document can't load other files.
Result<Picture> draw_svg(std::string_view document, Box within = {});

}
