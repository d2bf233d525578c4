#include <doctest/doctest.h>

#include "app/pages.h"
#include "testing/sights.h"
#include "testing/walk.h"

namespace {

// A screen, the path that it loads from the service, and a text that shows when the answer is there.
struct Shown {
  std::string_view way, path, content;
};
constexpr Shown SHOWN[] = {
    {"Events", "/scheduled-events", "Happening now"},
    {"Inbox", "/mentions", "1 attachment"},
    {"Pinned Messages", "/pins", "This channel doesn't have any"},
    {"Search {server} > type bread > press Enter", "/messages/search", " Results"},
    {"questions", "/threads/search", "Which knife to buy first?"},
    {"{server} > Privacy Settings", "/users/@me/settings", "Allow DMs from other members"},
    {"{server} > Server Settings > Bans", "/bans", "BANS — 3"},
    {"{server} > Server Settings > Audit Log", "/audit-logs", "cleo banned mallory"},
    {"Direct Messages > Nitro", "/billing/subscriptions", "Manage Subscription"},
};

}

TEST_CASE("what can't be loaded says so at its place, and is there once it is tried again") {
  for (const Shown& shown : SHOWN)
    for (const bool by_hand : {true, false}) {
      INFO(std::string(shown.way));
      CAPTURE(by_hand);
      testing::Server server;
      testing::furnish_for_sights(server);
      bool fails = true;
      server.weather = [&](const discord::testing::Seen& seen) {
        const bool is_meant = seen.method == "GET" && seen.path.contains(shown.path);
        return fails && is_meant ? discord::testing::Fate::Refused : discord::testing::Fate::Fine;
      };
      testing::SignedIn ana{server, "ana"};
      testing::walk(ana, testing::with_cast(shown.way, false));
      const std::string content = testing::with_cast(shown.content, false);
      CHECK(ana.shows("Discord returned 500"));
      CHECK_FALSE(ana.shows(content));

      fails = false;
      if (by_hand)
        ana.click(ana.screen.find("Try Again") ? "Try Again" : "Try again");
      else
        app::gateway_returned(ana.app);
      CHECK(ana.shows(content));
      CHECK_FALSE(ana.shows("Discord returned 500"));
    }
}
