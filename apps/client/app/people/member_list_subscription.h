#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace app {

using discord::model::Snowflake;

// The service sends a server's member list only for the channel that the user looks at, in windows of 100 members. The
// lists of the last few servers are kept.
void subscribe_member_list(App&, Snowflake channel);
void widen_member_list(App&, Snowflake channel, uint32_t windows);  // as the list is scrolled down; 1 to 3

// Called while the list is missing. When its permissions change, a channel gets another list, which may have to be
// asked for.
void await_member_list(App&, Snowflake channel);

void forget_member_list(App&, discord::model::Snowflake channel);  // it is gone

}
