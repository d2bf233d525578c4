#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// A server's card, also for servers that the user hasn't joined.
namespace ui::server::server_preview {

void toggle(App&, discord::model::Snowflake guild, toolkit::Vec2 at);
void draw(App&, toolkit::Context&);

}
