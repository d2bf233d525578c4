#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// Accounts on other platforms: those that can be linked, and a card for each that is.
namespace ui::settings::connections {

void draw_section(App&, Ui&);

}
