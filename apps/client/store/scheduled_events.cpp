/*
 * Keeps a list of upcoming events for each guild, fed by dispatches; an event leaves it when it is
 * removed or reported as no longer upcoming.
 */
#include "store/scheduled_events.h"

#include "discord/model/scheduled_event.h"
#include "store/payload.h"
#include "store/writer.h"

namespace store {

void put_scheduled_event(const Writer& writer, Snowflake guild, json::Reader& reader) {
  ScheduledEvent event;
  if (!take_or_skip(reader, event, "scheduled event") || !event.id) return;
  auto& upcoming = writer.index.upcoming_events[guild];
  // The old entry goes in any case, so a changed event isn't listed twice and a finished one drops
  // out. One that stays moves to the end.
  std::erase_if(upcoming, [&](const UpcomingEvent& known) { return known.id == *event.id; });
  if (is_upcoming(event)) upcoming.push_back({*event.id, std::move(event.name)});
}

std::span<const UpcomingEvent> upcoming_events(const Store& store, Snowflake guild) {
  // The span looks into the stored list, so it is only good until that list changes.
  const auto* upcoming = look_up(Writer::index_of(store).upcoming_events, guild);
  return upcoming ? std::span(*upcoming) : std::span<const UpcomingEvent>();
}

void apply_scheduled_event(Store& store, json::Reader& reader, AsOf as_of) {
  put_scheduled_event(Writer(store, as_of), reader.get<Snowflake>("guild_id"), reader);
}

void remove_scheduled_event(Store& store, json::Reader& reader, AsOf as_of) {
  if (auto* upcoming = look_up(Writer(store, as_of).index.upcoming_events, reader.get<Snowflake>("guild_id")))
    std::erase_if(*upcoming, [id = reader.get<Snowflake>("id")](const UpcomingEvent& known) { return known.id == id; });
}

}
