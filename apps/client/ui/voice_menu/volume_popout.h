#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

namespace ui::voice_menu {

// A card with an upright slider for a watched stream's volume, above its button. False: it was closed.
bool show_stream_volume(App&, toolkit::Context&, discord::model::Snowflake streamer, const toolkit::Rect& button);

}
