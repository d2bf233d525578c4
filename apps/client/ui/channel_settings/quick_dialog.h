#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// The small dialog that a conversation has in place of the settings window.
namespace ui::channel_settings {

void open_quick_dialog(App&, Snowflake channel);
void draw_quick_dialog(App&, Context&);

}
