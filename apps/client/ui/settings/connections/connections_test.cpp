/*
 * Drives the connection settings with the clicks and keys of a signed-in test client, then checks
 * both what the screen shows and what the test server holds. The fixture opens the page before
 * each case begins, with one account already linked. The cases cover linking by callback, by
 * domain and by handle, then changing, unlinking and deauthorizing.
 */
#include <doctest/doctest.h>

#include "app/wishes/settings.h"
#include "testing/clicks.h"

namespace {

struct ConnectedApps {
  ConnectedApps() {
    // The wish is only queued here, so the server settles before a test looks at the page.
    ana.app.later(app::wishes::OpenUserSettings{"CONNECTED_APPS"});
    server.settle();
  }

  // A reference into the server's own data, so a check after a click sees the change.
  std::vector<json::Value>& linked() { return server.person("ana").collections["connections"]; }

  // Declared before the client, which is built from it.
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

TEST_CASE_FIXTURE(ConnectedApps, "connections: only the callback of an address that this client opened is finished") {
  server.world.tell(server.person("ana").id, "USER_CONNECTIONS_CALLBACK",
                    json::object({{"provider", "github"}, {"state", "forged"}}));
  // Without settling, the check below could pass just because the event hadn't arrived.
  server.settle();
  CHECK(server.seen("/connections/github/callback").empty());

  ana.click("GitHub");
  ana.key(toolkit::Key::Escape);  // closes the question about the link
  CHECK(linked().size() == 2);
  ana.click("GitHub");
  CHECK(linked().size() == 2);  // the same account
}

TEST_CASE_FIXTURE(ConnectedApps, "connections: who waits for a linked account in vain hears where to finish") {
  // Empties the events that carry a provider, so the client never hears of the callback.
  server.gateway.mutate = [](const json::Value& data) { return data.has("provider") ? json::Value() : data; };
  ana.click("GitHub");
  CHECK_FALSE(ana.shows("connect it on discord.com"));
  ana.screen.advance(61);
  CHECK(ana.shows("connect it on discord.com"));
}

TEST_CASE_FIXTURE(ConnectedApps, "connections: a domain is linked by its proof") {
  ana.click("Domain");
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("This field is required."));
  // Normalised to "example.org", as the record's name below shows.
  ana.type(" Example.ORG/");
  ana.click("Next");
  CHECK(ana.shows("_discord.example.org"));
  ana.click("Verify");
  CHECK(ana.shows("2 connections"));
}

TEST_CASE_FIXTURE(ConnectedApps, "connections: Enter sends a Bluesky handle only once it is whole") {
  ana.click("Bluesky");
  ana.type("ana");
  ana.key(toolkit::Key::Enter);
  CHECK(linked().size() == 1);
  ana.type(".bsky.social");
  ana.key(toolkit::Key::Enter);
  server.settle();
  CHECK(linked().size() == 2);
}

TEST_CASE_FIXTURE(ConnectedApps, "connections: a refused switch goes back, and unlinking asks first") {
  CHECK(ana.shows("42 Games    Member since 5 Mar 2019"));
  server.fault("/users/@me/connections/steam/" + std::string(linked()[0]["id"].text()), {.status = 400});
  ana.click("Display on profile");
  CHECK(ana.shows("Couldn't change that connection"));
  // Had the refused switch stayed off, this click would turn it on and the visibility wouldn't end
  // at 0.
  ana.click("Display on profile");
  CHECK(linked()[0]["visibility"].integer() == 0);

  ana.click("Disconnect");
  CHECK(linked().size() == 1);
  ana.click("Unlink");
  CHECK(linked().empty());
}

TEST_CASE_FIXTURE(ConnectedApps, "connections: an app loses its access only with a second click") {
  // A reference, so that the later checks see the removal.
  const auto& apps = server.person("ana").collections["authorisations"];
  testing::scroll_and_click(ana, "Deauthorize");
  CHECK(apps.size() == 1);
  ana.click("Click again to confirm");
  CHECK(apps.empty());
}

}
