#include <doctest/doctest.h>

#include "app/navigation.h"
#include "store/guilds.h"
#include "store/members.h"
#include "testing/signed_in.h"

using namespace discord::testing;

TEST_CASE("member lists: those of servers left long ago go, and come again as one returns") {
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  const auto has_list = [&] { return store::member_list(ben.app.store(), GENERAL) != nullptr; };
  REQUIRE(has_list());

  for (int i = 0; i < 10; ++i) server.ask("ben", "POST", "/guilds", json::object({{"name", "Shed"}}));
  server.settle();
  const auto guilds = ben.app.store()->guilds;
  for (const auto& [id, guild] : guilds) {
    if (id == KITCHEN || id == WORKSHOP) continue;
    CHECK(has_list());
    app::open_guild(ben.app, id);
    server.settle();
  }
  CHECK_FALSE(has_list());

  app::open_guild(ben.app, KITCHEN);
  CHECK(server.until(has_list));
}
