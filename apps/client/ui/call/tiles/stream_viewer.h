#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::call {

// Draws the watched stream, or else the video in the spotlight, if there is one. Returns the area that is left for the
// tiles.
Rect draw_large_picture(App&, Ui&, const palette::Palette&, const Rect& area, Snowflake channel);

}
