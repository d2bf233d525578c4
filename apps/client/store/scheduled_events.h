#pragma once

#include <span>
#include <string>

#include "store/as_of.h"
#include "store/store.h"

namespace json {
class Reader;
}

// The store only knows the names of a guild's events. The list of events asks the service, which also says how many
// people are interested.
namespace store {

struct UpcomingEvent {
  Snowflake id;
  std::string name;
};
std::span<const UpcomingEvent> upcoming_events(const Store&, Snowflake guild);

void apply_scheduled_event(Store&, json::Reader&, AsOf);  // created or changed
void remove_scheduled_event(Store&, json::Reader&, AsOf);

}
