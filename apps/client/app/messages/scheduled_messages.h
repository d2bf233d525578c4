#pragma once

#include <cstdint>
#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

// Texts that the service is to send later.
namespace app {

using discord::model::Snowflake;

// False: the time has passed, and the user has been told.
bool schedule_message(App&, Snowflake channel, const std::string& typed, int64_t send_at);

// Puts texts that the service has refused back into the message box, with their time: one in each frame that shows it.
void take_back_scheduled(App&, Snowflake channel);

}
