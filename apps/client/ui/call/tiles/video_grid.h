#pragma once

#include <cstddef>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::call {

struct GridLayout {
  size_t columns = 1;
  Vec2 tile;
  bool scrolls = false;  // the tiles would be too small if all had to fit
};

GridLayout lay_out_grid(Vec2 area, size_t tiles);

// A tile for everybody in the channel's call. The invitation is below a lone tile.
void draw_video_grid(App&, Ui&, const palette::Palette&, const Rect&, Snowflake channel, bool offers_invite = false);

}
