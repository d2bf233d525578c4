#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace app {

using discord::model::Snowflake;

// The service sends a server's member list only for the channel one looks at, in windows of 100 members.
// Lists are kept for the servers that one looked at last.
void subscribe_member_list(App&, Snowflake channel);
void widen_member_list(App&, Snowflake channel, uint32_t windows);  // as the list is scrolled down; 1 to 3

// While it isn't there. With its permissions a channel changes to another list, which may have to be asked for.
void await_member_list(App&, Snowflake channel);

void forget_member_list(App&, discord::model::Snowflake channel);  // it is gone

}
