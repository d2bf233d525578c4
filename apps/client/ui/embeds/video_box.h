#pragma once

#include <string_view>

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

struct Video {
  std::string_view address;
  std::string_view poster;  // empty: none
  Vec2 size;
  float radius = 0;
};

// Plays in place.
void draw_video_box(App&, Ui&, const Video&);

// One that only a browser plays: its poster, and the way to that page.
void draw_linked_video(Ui&, const Video&);

}
