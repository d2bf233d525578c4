#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::settings {

void shortcut_row(App&, Ui&);  // shows the push-to-talk key, and records another
void stop_recording_shortcut(App&);

}
