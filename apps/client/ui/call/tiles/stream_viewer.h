#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::call {

// The watched stream, else the video in the spotlight. Answers what is left for the tiles: all, if there is neither.
Rect draw_large_picture(App&, Ui&, const palette::Palette&, const Rect& area, Snowflake channel);

}
