#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// The card beside a streaming person under the pointer: a picture of the stream, and a button to watch it.
namespace ui::call {

// The card stays while the pointer is on that row or on the card; `at` is its upper left corner.
void point_at_stream(App&, Snowflake streamer, Snowflake channel, const Rect& row, Vec2 at);
void draw_preview_card(App&, Context&);

}
