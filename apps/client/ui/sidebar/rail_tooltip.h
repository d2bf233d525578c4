#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// Beside a place of the rail, at once while the pointer is over it.
namespace ui::sidebar {

void rail_tooltip(Ui&, const Response& place, const Caption&);
void server_tooltip(App&, Ui&, const Response& place, Snowflake guild);  // with who talks in its voice channels

}
