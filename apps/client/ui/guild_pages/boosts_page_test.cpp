#include <doctest/doctest.h>

#include "testing/clicks.h"
#include "testing/signed_in.h"
#include "ui/guild_pages/guild_pages.h"

namespace {

using namespace discord::testing;
using toolkit::Key;

constexpr char BOOSTS[] = "/guilds/100/premium/subscriptions", ROLE_STYLES[] = "/guilds/100/skus/1354906318279807056";

void open_boosts(testing::SignedIn& client, Snowflake guild = KITCHEN) {
  client.screen.resize({1800, 1100});
  ui::guild_pages::open_guild_page(client.app, guild, ui::guild_pages::GuildPageKind::Boosts);
  REQUIRE(client.shows("Additional Perks"));
}

void wait_for_lift(testing::SignedIn& client) {
  for (int i = 0; i < 30; ++i) client.frame();
}

void point_at(testing::SignedIn& client, std::string_view card) {
  client.screen.move(client.screen.find(card)->rect.center());
  wait_for_lift(client);
}

std::string count(testing::SignedIn& client, std::string_view name) {
  return client.screen.find(name)->value;
}

}

TEST_CASE("a boost is given after a question, once, and levels the server up") {
  testing::Server server;
  // The Boost that another server has could be moved by now, but nobody asked for that.
  server.person("ana").collections["boost_slots"][0].set("cooldown_ends_at", nullptr);
  testing::SignedIn ana{server, "ana"};
  ana.app.ctx().request_focus(toolkit::Id::of("server_header"));
  server.settle();
  ana.key(Key::Enter);
  ana.click("Server Boost");
  CHECK(ana.shows("1 boost expired."));
  CHECK(count(ana, "Available") == "1");

  ana.click("Boost This Server");
  CHECK(ana.shows("You have 1 unused Boost. Boosting Kitchen Table uses one of them."));
  server.fault(BOOSTS, {.status = 403, .code = 50013});
  ana.click("Boost");
  CHECK(ana.shows("Discord didn't apply the Boost"));

  const size_t asked = server.seen(BOOSTS).size();
  server.fault(BOOSTS, {.kind = Fault::Stall});
  for (int i = 0; i < 2; ++i) {
    ana.screen.advance(1);  // a double click wouldn't count anyway
    ana.click("Boost");
  }
  CHECK(server.seen(BOOSTS).size() == asked + 1);
  server.release();
  CHECK(ana.shows("Boosted! Thanks for supporting this server."));
  CHECK(count(ana, "Spent") == "5");
  CHECK(count(ana, "Level 1") == "Enabled");

  ana.click("Boost This Server");
  CHECK(ana.shows("No unused Boosts"));
}

TEST_CASE("a perk takes the boosts that disabling another gave back") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  open_boosts(ana);
  point_at(ana, "Enhanced Role Styles");
  ana.click("Enable");
  CHECK(ana.shows("It needs 2 more Boosts before Enhanced Role Styles can be enabled."));
  CHECK(server.seen(ROLE_STYLES).empty());
  ana.key(Key::Escape);

  ana.click("Server Tag");
  ana.click("Disable Perk");
  CHECK(ana.shows("Server Tag will be removed from all members."));
  ana.click("Cancel");
  ana.click("Disable Perk");
  ana.click("Disable Perk");
  CHECK(ana.shows("Server Tag is disabled. Its Boosts are available again."));
  CHECK(count(ana, "Available") == "4");

  server.fault(ROLE_STYLES, {.kind = Fault::Stall});
  point_at(ana, "Enhanced Role Styles");
  ana.click("Enable");
  ana.click("Enable");
  CHECK(server.seen(ROLE_STYLES).size() == 1);
  server.release();
  CHECK(ana.shows("Enhanced Role Styles enabled!"));
  testing::click_last(ana, "Configure");
  CHECK(ana.shows("Create Role"));
}

TEST_CASE("Tab leads from a card to its button") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  open_boosts(ana);
  ana.app.ctx().request_focus(ana.screen.find("Level 1")->id);
  ana.frame();
  ana.key(Key::Tab);
  wait_for_lift(ana);
  ana.key(Key::Enter);
  CHECK(ana.shows("It needs 1 more Boost before Level 1 can be enabled."));
}

TEST_CASE("a manager is warned of perks that end, a member is invited to boost and may only look") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  open_boosts(ana, WORKSHOP);
  CHECK(ana.shows("This server needs 1 more Boost to keep these perks: Enhanced Role Styles"));

  open_boosts(ben, WORKSHOP);
  CHECK(ben.shows("Become a Server Booster"));
  CHECK(ben.shows("wow, this looks so cool"));
  ben.click("Level 3");
  CHECK(ben.shows("14 Boosts"));
  CHECK_FALSE(ben.screen.find("Enable"));
}

TEST_CASE("the page shows the power-ups that the client knows when the store doesn't answer") {
  testing::Server server;
  server.fault("/store/published-listings/skus", {.status = 403, .code = 50001});
  testing::SignedIn ana{server, "ana"};
  open_boosts(ana);
  CHECK(ana.shows("Make certain roles stand out"));
  ana.click("Server Tag Badge Packs");
  ana.click("Pets Badge Pack");
  CHECK(ana.shows("KITC"));
}

TEST_CASE("the boosts page tells what is on its way or failed, and asks again for the failed only") {
  const std::string paths[] = {"/store/published-listings/skus", "/guilds/100/powerups", BOOSTS};
  for (const std::string& failing : paths) {
    CAPTURE(failing);
    testing::Server server;
    testing::SignedIn ana{server, "ana"};
    server.fault(failing, {.status = 403, .code = 50001});
    open_boosts(ana);
    CHECK(ana.shows("Couldn't load all of this server's Boosts and perks"));

    server.fault(failing, {.kind = Fault::Stall});
    ana.click("Try Again");
    CHECK(ana.shows("Loading…"));
    server.release();
    CHECK_FALSE(ana.shows("Loading…"));
    CHECK_FALSE(ana.shows("Couldn't load"));
    CHECK(count(ana, "Server Tag") == "Enabled");
    for (const std::string& path : paths) CHECK(server.seen(path).size() == (path == failing ? 2 : 1));
  }
}
