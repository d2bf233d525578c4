#pragma once

#include <cstdint>

#include "ui/server_events/event_form.h"

namespace ui::server_events {

enum class WizardAnswer : uint8_t { Open, Cancelled, Create };

// The three bars, the form's step and the buttons. Edits the form and moves it from step to step.
WizardAnswer draw_wizard(App&, Ui&, Snowflake guild, EventForm&, bool is_creating);

}
