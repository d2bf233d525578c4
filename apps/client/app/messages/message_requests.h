#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace app {

// A stranger's first message: accepted, the conversation opens; declined, it goes.
void answer_message_request(App&, discord::model::Snowflake channel, bool accept);

}
