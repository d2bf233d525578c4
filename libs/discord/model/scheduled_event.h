#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json/table.h"
#include "discord/model/snowflake.h"

namespace discord::model {

// Both keep values that the client doesn't know.
enum class EventStatus : uint32_t { Scheduled = 1, Active, Completed, Cancelled };
enum class EventPlace : uint32_t { Stage = 1, Voice, Elsewhere };  // the service's "entity_type"

constexpr bool is_in_channel(EventPlace place) {
  return place == EventPlace::Stage || place == EventPlace::Voice;
}

struct ScheduledEvent {
  std::optional<Snowflake> id;
  EventStatus status = EventStatus::Scheduled;
  EventPlace place = EventPlace::Elsewhere;
  std::optional<Snowflake> channel_id;  // of a stage or voice event
  std::string location;                 // of any other
  std::string name, description, image;
  std::string start_time, end_time;    // RFC 3339; empty: none
  std::optional<uint64_t> user_count;  // how many people are interested
  static const json::Table table;
};

constexpr bool is_upcoming(const ScheduledEvent& event) {
  return event.status == EventStatus::Scheduled || event.status == EventStatus::Active;
}

// A guild's events, without those that are over or cancelled.
struct UpcomingEvents {
  std::vector<ScheduledEvent> events;
};

// What can't be read keeps its default.
bool read(json::Reader&, UpcomingEvents&);

}
