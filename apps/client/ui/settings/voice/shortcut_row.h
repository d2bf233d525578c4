#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::settings {

void shortcut_row(App&, Ui&);      // shows the push-to-talk key, and records another
bool is_recording_shortcut(App&);  // meanwhile no shortcut acts
void stop_recording_shortcut(App&);

}
