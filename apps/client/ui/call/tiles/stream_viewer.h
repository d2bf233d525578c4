#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

// One picture large, above a strip of tiles. Both answer what is left of the area: all of it when they show nothing.
namespace ui::call {

Rect draw_stream_viewer(App&, Ui&, const palette::Palette&, const Rect& area, Snowflake channel);
Rect draw_spotlight(App&, Ui&, const Rect& area, Snowflake channel);

}
