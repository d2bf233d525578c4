#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/expression/places.h"

// A sticker is sent as a message by the click on it.
namespace ui::expression {

void open_stickers(App&);
void draw_stickers(App&, Ui&, const Places&, Snowflake channel);

}
