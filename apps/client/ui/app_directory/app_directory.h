#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// The window in which one finds a bot and adds it to a server.
namespace ui::app_directory {

void open(App&, discord::model::Snowflake guild);
void draw(App&, toolkit::Context&);  // a frame piece

}
