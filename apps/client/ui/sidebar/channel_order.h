#pragma once

#include <vector>

#include "app/app.h"
#include "discord/model/channel.h"

namespace ui::sidebar {

using discord::model::Snowflake;

std::vector<Snowflake> server_categories(const store::Store&, Snowflake guild);  // in their order, the hidden ones too

// Moves a channel or a category before or after another; a channel goes into a category, as its first. It shows at
// once, and a refusal takes it back.
void reorder_channel(App&, Snowflake moved, Snowflake target, bool after);

}
