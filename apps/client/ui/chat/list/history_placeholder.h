#pragma once

#include <cstdint>
#include <vector>

#include "ui/widgets/names.h"

// Grey shapes that look like messages, while the real ones load. The same seed always gives the same shapes.
namespace ui::chat {

struct PlaceholderRow {
  float name_width = 0, shade = 0;
  std::vector<float> lines;                 // their widths
  float media_width = 0, media_height = 0;  // 0: none
  size_t media_line = 0;                    // the picture's place: below this line
};

struct Placeholder {
  std::vector<PlaceholderRow> rows;
  float font_size = 0, gap = 0, height = 0;
};

Placeholder make_placeholder(uint64_t seed, float width, float font_size, float gap);

void paint_placeholder(Ui&, const Placeholder&, const Rect&);

}
