#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace app {

// Answers a stranger's first message. Accepted: the conversation opens. Declined: it disappears.
void answer_message_request(App&, discord::model::Snowflake channel, bool accept);

}
