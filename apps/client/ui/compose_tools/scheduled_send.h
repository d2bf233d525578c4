#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Ui;
}

namespace ui::compose_tools {

// While a draft has a time, its text is handed to the service for later instead of being sent.
void draw_scheduled_bar(App&, toolkit::Ui&, discord::model::Snowflake channel);  // nothing unless it has one

// Takes the time from the draft. A text that isn't taken is back there, with its time.
void schedule(App&, discord::model::Snowflake channel, const std::string& typed);

}
