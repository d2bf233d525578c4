#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// The running call above the user's account in the sidebar: its state and place, and the most important buttons.
namespace ui::call {

float voice_panel_height(App&);  // 0 without a call
void draw_voice_panel(App&, Ui&, const Rect&);

}
