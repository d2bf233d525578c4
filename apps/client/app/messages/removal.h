#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "store/as_of.h"

namespace app {

using discord::model::Snowflake;

// A message or a channel has gone at the service, and whoever shows it moves on. What was written for the channel stays
// its draft.
void remove_message(App&, Snowflake channel, Snowflake message);
void remove_channel(App&, Snowflake channel, store::AsOf);

}
