#include "demo/client_users.h"

#include "backend/events/local.h"

namespace demo {
namespace {

namespace events = backend::events;
using namespace std::chrono_literals;

uint64_t seconds_ago(std::chrono::seconds age) {
  return uint64_t(now_ms() / 1000 - age.count());
}

events::RegistryUser user_of_this_client(Snowflake user, std::chrono::seconds since, std::chrono::seconds seen) {
  return {user, true, seconds_ago(since), seconds_ago(seen)};
}

events::RegistryUser my_record(const World& world, Snowflake user) {
  constexpr std::chrono::days SINCE(122);
  return world.is_announced ? user_of_this_client(user, SINCE, 0s) : events::RegistryUser{.user = user};
}

}

void announce_user(const WorldRef& world, commands::RegistryAnnounce&& announced) {
  world->is_announced = announced.share;
  world->events.send(events::RegistryUsers{{my_record(*world, announced.user)}, seconds_ago(0s)});
}

void look_up_users(const WorldRef& world, commands::RegistryQuery&& asked) {
  events::RegistryUsers answer{{}, seconds_ago(0s)};
  for (const Snowflake user : asked.users) {
    if (user == ME)
      answer.users.push_back(my_record(*world, user));
    else if (user == PEBBLE)
      answer.users.push_back(user_of_this_client(user, std::chrono::days(365), std::chrono::days(3)));
    else
      answer.users.push_back({.user = user});
  }
  world->events.send(std::move(answer));
}

}
