#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/expression/places.h"

// A GIF is sent as its address by the click on it.
namespace ui::expression {

void open_gifs(App&, Snowflake channel);
void close_gifs(App&);
void draw_gifs(App&, Ui&, const Places&);

}
