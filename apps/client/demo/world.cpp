/*
 * Provides the ids, waiting times and dispatches that the demo's handlers and tasks share.
 */
#include "demo/world.h"

#include "backend/dispatches.h"
#include "backend/events/session.h"

namespace demo {

Snowflake make_id(World& world) {
  constexpr uint64_t LOW_BITS = 0xFFF;  // these differ if two ids are made in one millisecond
  // The counter wraps within its 12 bits: 4097 gives 1.
  return {discord::model::snowflake_at(now_ms()).value | (world.ids_made++ & LOW_BITS)};
}

net::Task<> pause(WorldRef world, std::chrono::milliseconds time) {
  // At a haste of 2, 300 ms become 150; at AT_ONCE they become 0 and nothing sleeps.
  const std::chrono::milliseconds hastened(int64_t(double(time.count()) / world->haste));
  if (hastened.count() > 0) co_await net::sleep(hastened);
}

void dispatch(const World& world, std::string name, const json::Value& data) {
  // Must come first, since the name is moved away below.
  const backend::Redraw redraw = backend::redraw_for(name);
  world.events.send(backend::events::Gateway{discord::gateway::Dispatch{std::move(name), to_text(data)}}, redraw);
}

}
