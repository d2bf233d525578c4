#include <doctest/doctest.h>

#include "app/wishes/channel_settings.h"
#include "local/prefs/applied.h"
#include "testing/server_settings.h"

namespace {

using namespace discord::testing;

TEST_CASE("invites: a revoked invite goes once the server agrees") {
  testing::ServerSettingsTab tab("INVITES");
  CHECK(tab.ana.shows("0/10"));
  tab.server.fault("/invites/potluck", {.status = 403, .code = 50013});

  tab.ana.click("potluck: Revoke invite");
  CHECK(tab.ana.shows("Couldn't revoke the invite"));
  tab.ana.click("potluck: Revoke invite");

  CHECK_FALSE(tab.ana.shows("potluck"));
  CHECK(tab.ana.shows("∞"));
  CHECK(tab.last_audit_action() == 42);
}

TEST_CASE("invites: Streamer Mode hides their codes") {
  testing::ServerSettingsTab tab;
  constexpr std::pair<const char*, const char*> PAGES[] = {
      {"INVITES", "potluck"}, {"MEMBERS", "kitchen"}, {"BOOST_PERKS", "kitchen-table"}};
  for (const auto& [page, code] : PAGES) {
    INFO(std::string(page));
    prefs::set_applied({});
    tab.open(page);
    CHECK(tab.ana.shows(code));
    prefs::set_applied({.streamer = {.streamer_mode = true}});
    CHECK_FALSE(tab.ana.shows(code));
    CHECK(tab.ana.shows("•••"));
  }
}

TEST_CASE("invites: one that another moderator has revoked goes like any other") {
  testing::ServerSettingsTab tab("INVITES");
  tab.server.fault("/invites/potluck", {.status = 404, .code = 10006});
  tab.ana.click("potluck: Revoke invite");
  CHECK_FALSE(tab.ana.shows("potluck"));
}

TEST_CASE("invites: a channel lists only its own, and a category has none") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};

  ana.app.later(app::wishes::OpenChannelSettings{TEXT_CHANNELS, "INVITES"});
  CHECK_FALSE(ana.shows("Invites"));

  ana.app.later(app::wishes::OpenChannelSettings{RECIPES, "INVITES"});
  CHECK(ana.shows("potluck"));
  CHECK_FALSE(ana.shows("∞"));
}

}
