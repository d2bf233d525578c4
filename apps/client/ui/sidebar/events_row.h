#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::sidebar {

// Above the channels while the guild has upcoming events; it opens their list.
void draw_events_row(App&, Ui&, Snowflake guild);

}
