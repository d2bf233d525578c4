#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "discord/model/channel.h"
#include "discord/model/scheduled_event.h"
#include "ui/widgets/date_time_fields.h"

namespace store {
class Store;
}

// What the event wizard asks for, and when that is enough.
namespace ui::server_events {

enum class Step : uint8_t { Location, Info, Review };

struct EventForm {
  Step step = Step::Location;
  EventPlace place = EventPlace::Elsewhere;
  std::optional<Snowflake> channel;
  std::string location, topic, description;
  WallTime start, end;  // an event in a channel has no end
  std::string error;    // why the server refused it; empty: it didn't
  bool operator==(const EventForm&) const = default;
};

// Managing the events of others is another permission.
bool can_create_events(const store::Store&, Snowflake guild);

// The stage and voice channels that I may see, by position. Good until the store changes.
using EventChannels = std::span<const Channel* const>;
std::vector<const Channel*> event_channel_choices(const store::Store&, Snowflake guild);

bool can_host(const Channel&, EventPlace);
std::optional<Snowflake> first_channel_for(EventChannels, EventPlace);

// In the first voice channel if there is one; begins at a full hour that is 30 to 90 minutes away, and takes an hour.
EventForm new_event_form(EventChannels, int64_t now_ms);

// The English text of the first thing that keeps the user from leaving the form's step. Null: nothing does.
const char* validate_event_step(const EventForm&, int64_t now_ms);

// The event that the form describes, with trimmed texts. A time that doesn't exist is left empty.
ScheduledEvent planned_event(const EventForm&);

}
