#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::sidebar {

inline constexpr float ACCOUNT_PANEL_HEIGHT = 58;

// The user: picture, name, what the connection does, microphone and headphones.
void draw_account_panel(App&, Ui&, const Rect&);

}
