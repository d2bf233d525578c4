#pragma once

#include <string_view>

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

struct ControlledVideo {
  const Response& box;
  std::string_view address;
  float radius = 0;
  bool empty = false;  // the box shows no picture at all
};

// Draws the button that starts a video into its box, or the bar of the video that plays.
void draw_video_controls(App&, Ui&, const ControlledVideo&);

}
