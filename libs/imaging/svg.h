#pragma once

#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"

namespace imaging {

struct Box {
  float width = 0, height = 0;
};

// As big as fits into the box, by default in the size the document names. It can't reach other files.
Result<Picture> draw_svg(std::string_view document, Box within = {});

}
