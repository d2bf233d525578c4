#pragma once

#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"

namespace imaging {

struct Box {
  float width = 0, height = 0;
};

// The picture fills the box in its own proportions; by default it has the size that the document names. The document
// can't reach other files.
Result<Picture> draw_svg(std::string_view document, Box within = {});

}
