#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// The list of a channel's threads, below its button in the header.
namespace ui::chat::threads {

void toggle(App&, discord::model::Snowflake channel, const toolkit::Rect& button);
bool is_open(App&);
void draw(App&, toolkit::Context&);

}
