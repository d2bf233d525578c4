/*
 * Tests the bans page through what cleo sees, against a test server that starts with three bans.
 * The fixture opens the page, and the cases then search, revoke and let requests fail. Some also
 * ask the server directly, to change bans behind her back or to confirm that one is gone.
 */
#include <doctest/doctest.h>

#include "app/pages.h"
#include "app/wishes/settings.h"
#include "testing/signed_in.h"

namespace {

using namespace discord::testing;

// `server` is declared before `cleo` because she is built from it, and so it also outlives her.
struct BansTab {
  BansTab() { cleo.app.later(app::wishes::OpenServerSettings{KITCHEN, "BANS"}); }
  std::string path_of(std::string_view name) { return "/guilds/100/bans/" + to_string(server.person(name).id); }

  testing::Server server;
  testing::SignedIn cleo{server, "cleo"};
};

TEST_CASE_FIXTURE(BansTab, "bans: the search narrows the rows, not the count") {
  REQUIRE(cleo.shows("Mallory"));
  cleo.click("Search Bans by User Id or Username");

  // Spaces at the ends and capitals make no difference to the search.
  cleo.type(" SALT ");
  CHECK(cleo.shows("Trudy Salt"));
  CHECK_FALSE(cleo.shows("Mallory"));
  CHECK(cleo.shows("BANS — 3"));

  // Adds to what is in the field already, so the search is now for "salt and pepper".
  cleo.type("and pepper");
  CHECK(cleo.shows("No bans match your search."));

  // The search has to outlast a visit to another tab.
  cleo.click("Members");
  cleo.click("Bans");
  CHECK(cleo.shows("No bans match your search."));
}

TEST_CASE_FIXTURE(BansTab, "bans: the search still finds its rows after others have changed the list") {
  cleo.click("Search Bans by User Id or Username");
  cleo.type("mallory");
  REQUIRE(cleo.shows("Mallory"));

  // One ban goes and one comes, so the count is 3 again although the list has changed.
  server.ask("ana", "DELETE", path_of("oscar"));
  server.ask("ana", "PUT", path_of("eve"));

  CHECK(cleo.shows("BANS — 3"));
  CHECK(cleo.shows("Mallory"));
}

TEST_CASE_FIXTURE(BansTab, "bans: a revoked ban goes, here and at the server") {
  REQUIRE(cleo.shows("Mallory"));
  cleo.click("Mallory");
  CHECK(cleo.shows("Sold knives in every channel"));

  cleo.click("Revoke Ban");

  CHECK_FALSE(cleo.shows("Mallory"));
  CHECK(cleo.shows("BANS — 2"));
  // The row's absence could be the client's doing alone; the 404 shows that the server has dropped
  // the ban as well.
  CHECK(server.ask("ana", "GET", path_of("mallory")).status == 404);
}

TEST_CASE_FIXTURE(BansTab, "bans: a refusal is told and keeps the ban") {
  REQUIRE(cleo.shows("oscar"));
  // Fails the removal of this one ban, while the list itself still loads.
  server.fault(path_of("oscar"), {.status = 403, .code = 50013});
  cleo.click("oscar");
  CHECK(cleo.shows("No reason provided."));

  cleo.click("Revoke Ban");

  CHECK(cleo.shows("Couldn't revoke the ban"));
  CHECK(cleo.shows("oscar"));
}

TEST_CASE_FIXTURE(BansTab, "bans: a list that failed to load is asked for again after a reconnect") {
  server.fault("/guilds/100/bans", {.status = 403, .code = 50013});
  REQUIRE(cleo.shows("Try Again"));

  // "Try Again" is never clicked: the gateway's return must be enough to fetch the list.
  app::gateway_returned(cleo.app);

  CHECK(cleo.shows("Mallory"));
}

// Goes through the server's menu, which the fixture skips. For ben there are no settings tabs at
// all.
TEST_CASE("bans: the server's menu leads there only for who may ban") {
  testing::Server server;
  testing::SignedIn cleo{server, "cleo"}, ben{server, "ben"};
  CHECK(app::wishes::server_settings_tabs(ben.app, KITCHEN).empty());

  cleo.right_click("Kitchen Table");
  cleo.click("Server Settings");
  cleo.click("Bans");

  CHECK(cleo.shows("BANS — 3"));
}

}
