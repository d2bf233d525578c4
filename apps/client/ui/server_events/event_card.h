#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "app/app.h"
#include "discord/model/scheduled_event.h"
#include "ui/widgets/names.h"

namespace ui::server_events {

// An event as its card shows it.
struct EventRow {
  std::string name, description, location;
  std::string image;  // an address; empty: none
  const char* icon = "";
  std::optional<int64_t> start_ms;
  std::optional<uint64_t> user_count;
  bool is_happening = false;
};

const char* place_icon(EventPlace);
EventRow event_row(const store::Store&, const ScheduledEvent&);

// What is happening first, then by start. An event is happening once it was started, or between its start and its end.
std::vector<EventRow> collect_server_events(const store::Store&, const UpcomingEvents&, int64_t now_ms);

void draw_event_card(App&, Ui&, Snowflake guild, const EventRow&);  // framed, as wide as the region

}
