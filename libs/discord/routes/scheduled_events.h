#pragma once

#include "discord/model/scheduled_event.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<UpcomingEvents> scheduled_events(Snowflake guild);

// An event in a channel is sent without location and end, any other event without a channel.
Route<> create_scheduled_event(Snowflake guild, const ScheduledEvent&);

}
