#pragma once

#include <cstddef>

#include "store/store.h"

namespace json {
class Reader;
}

// The store only knows which events a guild has. Who lists them asks the service, whose answer also counts the
// interested.
namespace store {

size_t upcoming_event_count(const Store&, Snowflake guild);

void apply_scheduled_event(Store&, json::Reader&);  // created or changed
void remove_scheduled_event(Store&, json::Reader&);

}
