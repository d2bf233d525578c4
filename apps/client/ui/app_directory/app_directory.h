#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// The window for finding a bot and adding it to a server.
namespace ui::app_directory {

void open(App&, discord::model::Snowflake guild);
void draw(App&, toolkit::Context&);  // a frame piece

}
