#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/expression/places.h"

// A click on a sticker sends it as a message.
namespace ui::expression {

void open_stickers(App&);
void draw_stickers(App&, Ui&, const Places&, Snowflake channel);

}
