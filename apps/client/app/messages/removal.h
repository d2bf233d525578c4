#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "store/as_of.h"

namespace app {

using discord::model::Snowflake;

// Removes a message or a channel that is gone at the service from all that shows it. What was written for the channel
// stays in its draft.
void remove_message(App&, Snowflake channel, Snowflake message);
void remove_channel(App&, Snowflake channel, store::AsOf);

}
