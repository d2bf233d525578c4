#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace ui::sidebar {

// Called while the pointer is over a row: once it has rested there, the messages load ahead of the click.
void prefetch_on_hover(App&, discord::model::Snowflake channel);

}
