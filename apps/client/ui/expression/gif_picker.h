#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/expression/places.h"

// A click on a GIF sends its address as a message.
namespace ui::expression {

void open_gifs(App&, Snowflake channel);
void close_gifs(App&);
void draw_gifs(App&, Ui&, const Places&);

}
