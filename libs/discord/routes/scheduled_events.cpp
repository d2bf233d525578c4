#include "discord/routes/scheduled_events.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<UpcomingEvents> scheduled_events(Snowflake guild) {
  return {Get, path("/guilds/{}/scheduled-events?with_user_count=true", guild)};
}

Route<> create_scheduled_event(Snowflake guild, const ScheduledEvent& event) {
  constexpr int MEMBERS_ONLY = 2;
  Value body = object({{"name", event.name},
                       {"privacy_level", MEMBERS_ONLY},
                       {"entity_type", std::to_underlying(event.place)},
                       {"scheduled_start_time", event.start_time}});
  if (!event.description.empty()) body.set("description", event.description);
  if (is_in_channel(event.place)) {
    body.set("channel_id", event.channel_id);
  } else {
    body.set("entity_metadata", object({{"location", event.location}}));
    body.set("scheduled_end_time", event.end_time);
  }
  return {Post, path("/guilds/{}/scheduled-events", guild), std::move(body)};
}

}
