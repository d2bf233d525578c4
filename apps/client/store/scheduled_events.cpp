#include "store/scheduled_events.h"

#include "discord/model/scheduled_event.h"
#include "store/payload.h"
#include "store/writer.h"

namespace store {

void put_scheduled_event(const Writer& writer, Snowflake guild, json::Reader& reader) {
  ScheduledEvent event;
  if (!take_or_skip(reader, event, "scheduled event") || !event.id) return;
  auto& upcoming = writer.index.upcoming_events[guild];
  std::erase(upcoming, *event.id);
  if (is_upcoming(event)) upcoming.push_back(*event.id);
}

size_t upcoming_event_count(const Store& store, Snowflake guild) {
  const auto* upcoming = look_up(Writer::index_of(store).upcoming_events, guild);
  return upcoming ? upcoming->size() : 0;
}

void apply_scheduled_event(Store& store, json::Reader& reader) {
  put_scheduled_event(Writer(store), reader.get<Snowflake>("guild_id"), reader);
}

void remove_scheduled_event(Store& store, json::Reader& reader) {
  if (auto* upcoming = look_up(Writer(store).index.upcoming_events, reader.get<Snowflake>("guild_id")))
    std::erase(*upcoming, reader.get<Snowflake>("id"));
}

}
