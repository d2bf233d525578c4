#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace toolkit {
class Ui;
}

namespace ui::compose_tools {

// While set, the next message of that channel is handed to the service for later instead of being sent.
struct ScheduledSend {
  std::optional<discord::model::Snowflake> channel;
  int64_t at = 0;  // Unix milliseconds
};

void draw_scheduled_bar(App&, toolkit::Ui&, discord::model::Snowflake channel);  // nothing unless it is set
void schedule(App&, const std::string& typed);  // ends it; a text that isn't taken is back in the draft, with its time

}
