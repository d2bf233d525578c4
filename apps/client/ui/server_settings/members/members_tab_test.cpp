#include <doctest/doctest.h>

#include "app/pages.h"
#include "app/wishes/settings.h"
#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "testing/clicks.h"
#include "testing/server_settings.h"

namespace {

using namespace discord::testing;

constexpr char SEARCH[] = "/guilds/100/members-search";

struct MembersTab {
  MembersTab() { ana.app.later(app::wishes::OpenServerSettings{KITCHEN, "MEMBERS"}); }
  void pause_typing() { ana.screen.advance(0.4); }

  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

TEST_CASE_FIXTURE(MembersTab, "members tab: the search goes out when the typing pauses") {
  REQUIRE(ana.shows("Showing 5 members"));
  ana.click("Search by username");
  ana.screen.type(" dan ");
  ana.frame();
  CHECK(server.seen(SEARCH).size() == 1);

  pause_typing();

  CHECK(ana.shows("Showing 1 member"));
  CHECK(server.seen(SEARCH).back().body ==
        R"({"and_query":{"usernames":{"or_query":["dan"]}},"limit":250,"or_query":{},"sort":1})");

  for (int i = 0; i < 2; ++i) ana.key(toolkit::Key::Escape);  // the first one leaves the field
  REQUIRE_FALSE(ana.shows("Recent Members"));
  ana.app.later(app::wishes::OpenServerSettings{KITCHEN, "MEMBERS"});
  CHECK(ana.shows("Showing 1 member"));
}

TEST_CASE_FIXTURE(MembersTab, "members tab: what is typed before any click, or on a row of a list, is the search") {
  REQUIRE(ana.shows("Showing 5 members"));
  ana.type("d");
  ana.screen.ctx().request_focus(ana.screen.find("Bans")->id);
  ana.type("an");
  CHECK(ana.screen.find("Search by username")->value == "dan");
}

// The gateway reports joining members only to themselves, and for a while the service still finds members who have
// left.
TEST_CASE_FIXTURE(MembersTab, "members tab: who was kicked isn't listed, unless they have come back") {
  const Snowflake ben = server.person("ben").id;
  Guild& guild = server.guild(KITCHEN);
  json::Value record = guild.members.at(ben);
  const auto look_again = [&] {
    ana.app.later(app::wishes::CloseSettings{});
    server.settle();
    ana.app.later(app::wishes::OpenServerSettings{KITCHEN, "MEMBERS"});
    server.settle();
  };
  // As if the server's list of members weren't open: its updates don't arrive.
  server.gateway.mutate = [](const json::Value& data) { return data.has("ops") ? json::object({}) : data; };
  REQUIRE(ana.shows("Showing 5 members"));
  server.ask("ana", "DELETE", "/guilds/100/members/" + to_string(ben));
  CHECK(ana.shows("Showing 4 members"));
  guild.members[ben] = record;
  look_again();
  CHECK(ana.shows("Showing 4 members"));
  record.set("joined_at", timestamp(1));
  guild.members[ben] = record;
  look_again();
  CHECK(ana.shows("Showing 5 members"));
}

TEST_CASE_FIXTURE(MembersTab, "members tab: a failed search can be tried again, and is after a reconnect") {
  server.fault(SEARCH, {.status = 403, .code = 50013});
  REQUIRE(ana.shows("Couldn't load the members"));
  SUBCASE("") {
    ana.click("Try Again");
  }
  SUBCASE("") {
    app::gateway_returned(ana.app);
  }
  CHECK(ana.shows("Showing 5 members"));
}

TEST_CASE("members tab: more than fit into one answer are loaded on request") {
  testing::ServerSettingsTab tab;
  for (int i = 0; i < 250; ++i)
    add_member(tab.server.world, tab.server.guild(KITCHEN),
               tab.server.world.add_person("guest" + std::to_string(i), "").id);
  tab.open("MEMBERS");
  tab.ana.screen.move({800, 400});
  tab.ana.screen.wheel({0, -20'000});
  CHECK(tab.still_shows("Showing 250 members"));

  tab.click("Load more");

  tab.ana.screen.wheel({0, -20'000});
  CHECK(tab.still_shows("Showing 255 members"));
  CHECK_FALSE(tab.ana.shows("Load more"));
}

TEST_CASE_FIXTURE(MembersTab, "members tab: nobody is pruned who couldn't be counted") {
  server.fault("/guilds/100/prune", {.status = 403, .code = 50013});
  ana.click("Prune");
  CHECK(ana.shows("Couldn't count them"));
  ana.key(toolkit::Key::Enter);
  CHECK(server.seen("/guilds/100/prune").back().method == "GET");

  ana.click("1 day");
  ana.click("7 days");
  CHECK(ana.shows("1 member not seen for 7 days"));
}

TEST_CASE_FIXTURE(MembersTab, "members tab: who was removed stays away while the search still finds them") {
  REQUIRE(ana.shows("Showing 5 members"));
  Guild& kitchen = server.guild(KITCHEN);
  const Snowflake eve = server.person("eve").id;
  const json::Value record = kitchen.members.at(eve);
  remove_member(server.world, kitchen, eve);
  kitchen.members[eve] = record;
  CHECK(ana.shows("Showing 4 members"));
  SUBCASE("until they join again") {
    kitchen.members.erase(eve);
    add_member(server.world, kitchen, eve);
  }
  SUBCASE("until a session has been lost, in which they may have") {
    server.gateway.forget();
    server.gateway.drop({});
  }
  CHECK(server.until([&] { return ana.shows("Showing 5 members"); }));
}

TEST_CASE_FIXTURE(MembersTab, "members tab: a banned member leaves the table for the list of bans") {
  ana.click("Bans");
  REQUIRE(ana.shows("BANS — 3"));
  ana.click("Members");
  ana.click("More Options");
  ana.click("Ban Eve");
  ana.click("Breaking server rules");
  ana.click("Ban");

  CHECK(ana.shows("Showing 4 members"));
  CHECK(server.seen("/guilds/100/members/").empty());
  ana.click("Bans");
  CHECK(ana.shows("BANS — 4"));
}

TEST_CASE_FIXTURE(MembersTab, "members tab: pruning counts first, and needs somebody to kick") {
  ana.click("Prune");
  CHECK(ana.shows("1 member not seen for 7 days"));
  ana.click("30 days");
  CHECK(ana.shows("0 members not seen for 30 days"));
  click_last(ana, "Prune");
  CHECK(server.seen("/guilds/100/prune").back().method == "GET");

  ana.click("1 day");
  CHECK(ana.shows("1 member not seen for 1 day "));
  click_last(ana, "Prune");
  CHECK(ana.shows("Pruned 1 member"));
  CHECK(ana.shows("Showing 4 members"));
  const json::Value& entry = server.guild(KITCHEN).collections[AUDIT_LOG].back();
  CHECK(entry["action_type"].integer() == 21);
  CHECK(entry["options"]["delete_member_days"].text() == "1");
}

TEST_CASE("members tab: who may kick but not manage the server can't prune") {
  testing::Server server;
  testing::SignedIn cleo{server, "cleo"};
  cleo.app.later(app::wishes::OpenServerSettings{KITCHEN, "MEMBERS"});
  REQUIRE(cleo.shows("Recent Members"));
  CHECK_FALSE(cleo.shows("Prune"));
}

TEST_CASE_FIXTURE(MembersTab, "members tab: a message to a member leads out of the settings") {
  for (const char* item : {"Mention", "Message"}) {
    ana.app.later(app::wishes::OpenServerSettings{KITCHEN, "MEMBERS"});
    REQUIRE(ana.shows("Showing 5 members"));
    ana.click("More Options");
    ana.click(item);
    ana.screen.advance(1);
    CHECK_FALSE(ana.shows("Showing 5 members"));
  }
}

}
