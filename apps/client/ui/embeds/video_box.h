#pragma once

#include <string>
#include <string_view>

#include "ui/widgets/names.h"

namespace ui::embeds {

struct Video {
  std::string_view page;  // where a browser plays it
  std::string_view poster;
  Vec2 size;
  float radius = 0;
};

// Its poster, and the way to the browser that plays it.
void draw_video_box(Ui&, const Video&);

}
