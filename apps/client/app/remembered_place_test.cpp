#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/navigation.h"
#include "app/remembered_place.h"
#include "discord/testing/edits.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "local/nav_state.h"
#include "store/store.h"
#include "testing/signed_in.h"

TEST_CASE("a last place that the account's copy on disk lacks opens with READY, unless its user has gone on") {
  using namespace discord::testing;
  constexpr Snowflake NEW{999};
  ::testing::Server server;
  ::testing::SignedIn ben{server, "ben"};
  ben.app.state<accounts::Saved>().file = data_folders::config() / "accounts.json";
  nav_state::save(*ben.app.state<app::Session>().account, {.guild = KITCHEN, .channel = NEW});
  app::open_first_place(ben.app);  // as the copy has been read
  CHECK(app::place(ben.app).channel == GENERAL);
  bool has_gone_on = false;
  SUBCASE("waiting") {}
  SUBCASE("writing") {
    ben.type("Hello");
    has_gone_on = true;
  }
  add_channel(server.world, server.guild(KITCHEN), json::object({{"id", NEW}, {"name", "new"}, {"type", 0}}));
  const std::string session = ben.app.store()->gateway_session_id;
  server.gateway.forget();
  server.gateway.drop({});
  REQUIRE(server.until([&] { return ben.app.store()->gateway_session_id != session; }));
  CHECK(app::place(ben.app).channel == (has_gone_on ? GENERAL : NEW));
}
