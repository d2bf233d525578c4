#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace ui::composer {

// Copied files and pictures are attached; the text field then sees nothing to paste.
void take_pasted_files(App&, toolkit::Context&, discord::model::Snowflake channel);

}
