/*
 * Reads a guild's scheduled events by a table of keys and keeps those that are still to come or
 * running. The location lies one level deeper than the rest, so read_location fetches it from
 * "entity_metadata".
 */
#include "discord/model/scheduled_event.h"

#include "discord/model/lenient.h"

namespace discord::model {
namespace {

bool read_location(json::Reader& metadata, ScheduledEvent& event) {
  if (metadata.next() != json::Kind::Object) return false;
  for (json::Members member(metadata); member.next();)
    if (member.key == "location") take(metadata, event.location);
  return true;
}

constexpr json::Fields event_fields{
    json::field<&ScheduledEvent::id>("id"),
    json::field<&ScheduledEvent::status>("status"),
    json::field<&ScheduledEvent::place>("entity_type"),
    json::field<&ScheduledEvent::channel_id>("channel_id"),
    json::Field<ScheduledEvent>{"entity_metadata", read_location, nullptr},
    json::field<&ScheduledEvent::name>("name"),
    json::field<&ScheduledEvent::description>("description"),
    json::field<&ScheduledEvent::image>("image"),
    json::field<&ScheduledEvent::start_time>("scheduled_start_time"),
    json::field<&ScheduledEvent::end_time>("scheduled_end_time"),
    json::field<&ScheduledEvent::user_count>("user_count"),
};

}

const json::Table ScheduledEvent::table = json::table<event_fields>;

bool read(json::Reader& reader, UpcomingEvents& upcoming) {
  // An answer that is no list counts as no events instead of a failure, and upcoming stays as it
  // was.
  if (reader.next() != json::Kind::List) return true;
  if (!json::read(reader, upcoming.events)) return false;
  // Filters after reading, when each status is known. An event without a status stays, as its
  // default is Scheduled.
  std::erase_if(upcoming.events, [](const ScheduledEvent& event) { return !is_upcoming(event); });
  return true;
}

}
