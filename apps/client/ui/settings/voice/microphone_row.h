#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::settings {

void mic_test_row(App&, Ui&);  // the button and the level meter
void stop_mic_test(App&);

// The meter rises at once and falls slowly.
float shown_level_db(float shown_before, float measured, float frame_seconds);

}
