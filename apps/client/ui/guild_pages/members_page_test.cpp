/*
 * Drives the members page through a signed-in client against a test server, and checks both what
 * is on screen and the MemberSearch state behind it. The cases cover paging, searching and
 * sorting, an index that isn't ready, joins and leaves, a ban, and failed requests followed by the
 * return of the gateway. Each case makes its server first and then signs a client in to it, so no
 * case depends on another's members.
 */
#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/pages.h"
#include "discord/routes/members.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "local/prefs/applied.h"
#include "testing/signed_in.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/guild_pages/members_state.h"

namespace {

using namespace discord::testing;
using ui::guild_pages::MemberSearch;

// Newcomers are named guest0, guest1 and so on: a count of 20 ends with guest19, which a test
// below looks for.
void make_community(testing::Server& server, int newcomers) {
  Guild& kitchen = server.guild(KITCHEN);
  kitchen.record.set("features", json::list({"COMMUNITY"}));
  for (int i = 0; i < newcomers; ++i)
    add_member(server.world, kitchen, add_resident(server.world, "guest" + std::to_string(i), "secret").id);
}

}

TEST_CASE("the members page loads more as it is paged, searches, and gives way to a channel") {
  testing::Server server;
  make_community(server, 800);
  testing::SignedIn ana{server, "ana"};
  const auto& search = ana.app.state<MemberSearch>();
  ana.click("Members");
  CHECK(search.rows.size() == 12);
  // One frame asks for the page, settling lets the server answer, and the next frame fills the
  // rows. A single round is enough only while the page lacks no more than one batch.
  const auto go_to = [&](size_t page) {
    ana.app.state<MemberSearch>().page = page;
    ana.frame();
    server.settle();
    ana.frame();
  };
  const std::string path = discord::routes::search_members(KITCHEN, {}).path;
  const size_t asked = server.seen(path).size(), pages = search.page_count(), people = *search.total;
  CHECK(people == server.guild(KITCHEN).members.size());
  // The last page is read from the end in the opposite order, so it costs one request instead of a
  // walk through all the newcomers.
  go_to(pages - 1);
  CHECK(server.seen(path).size() == asked + 1);
  CHECK(search.rows.back().user.username == "ana");
  // Page 22 starts at row 264 and is reached from the front, with a second batch after the first
  // 250. Page 42 starts at row 504, nearer the end, so its rows are loaded backwards and turned
  // round. Ids have to descend either way.
  for (const size_t page : {22, 42}) {
    const Snowflake before = search.rows.front().user.id;
    go_to(page);
    CHECK(search.rows.size() == 12);
    CHECK(search.rows.front().user.id != before);
    CHECK(std::ranges::is_sorted(search.rows, std::greater(), [](const auto& row) { return row.user.id; }));
  }

  ana.click("Search by username or ID");
  ana.type("guest299");
  // Just longer than the 0.35 seconds without typing after which follow_member_search sends the
  // query.
  ana.screen.advance(0.4);
  CHECK(ana.shows("guest299"));
  CHECK(search.total == 1);

  ana.click("general");
  CHECK_FALSE(ui::guild_pages::is_shown(ana.app));
}

TEST_CASE("the members page waits until the service has indexed the server, and sorts") {
  testing::Server server;
  make_community(server, 20);
  testing::SignedIn ana{server, "ana"};
  server.fault(discord::routes::search_members(KITCHEN, {}).path, {.status = 202, .code = 110000});
  ana.click("Members");
  CHECK(ana.shows("still indexing"));
  ana.screen.advance(6);
  CHECK(ana.shows("guest19"));
  ana.click("Sort: Newest members");
  ana.click("Oldest accounts");
  CHECK(ana.app.state<MemberSearch>().rows.front().user.username == "ana");
}

TEST_CASE("the members page shows by which invite people came, but not in Streamer Mode") {
  testing::Server server;
  make_community(server, 0);
  testing::SignedIn ana{server, "ana"};
  ana.click("Members");
  CHECK(ana.shows("kitchen"));
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  CHECK_FALSE(ana.shows("kitchen"));
}

TEST_CASE("the members page follows who joins and leaves, and stays where it is") {
  testing::Server server;
  make_community(server, 20);
  testing::SignedIn ana{server, "ana"};
  ana.click("Members");
  auto& search = ana.app.state<MemberSearch>();
  search.page = 1;
  const size_t before = *search.total;
  const auto wait = [&] {
    server.settle();
    ana.screen.advance(2);
    server.settle();
  };
  const Snowflake gus = server.world.add_person("gus", "").id;
  add_member(server.world, server.guild(KITCHEN), gus);
  wait();
  CHECK(search.total == before + 1);
  // A new search would have put the page back to 0, so this tells a refresh in place from
  // send_member_search.
  CHECK(search.page == 1);
  auto& members = server.guild(KITCHEN).members;
  // Copied before the removal because it is put back afterwards: the count has to drop although
  // the search still returns gus.
  const json::Value record = members.at(gus);
  remove_member(server.world, server.guild(KITCHEN), gus);
  members[gus] = record;  // the search still finds them
  wait();
  CHECK(search.total == before);
}

TEST_CASE("who raids a server is banned from the members page, by right click") {
  testing::Server server;
  make_community(server, 3);
  testing::SignedIn ana{server, "ana"};
  ana.click("Members");
  ana.right_click("guest2");
  ana.click("Ban guest2");
  ana.click("Suspicious or spam account");
  ana.click("Ban");
  CHECK(ana.shows("Banned guest2"));
  CHECK_FALSE(server.guild(KITCHEN).members.contains(server.person("guest2").id));
}

TEST_CASE("without an answer the members page shows those who are known, until the gateway returns") {
  testing::Server server;
  make_community(server, 0);
  testing::SignedIn ana{server, "ana"};
  server.fault(discord::routes::search_members(KITCHEN, {}).path, {.status = 403, .code = 50013});
  ana.click("Members");
  CHECK(ana.shows("Showing the members TalVerno has seen"));
  CHECK_FALSE(ana.app.state<MemberSearch>().rows.empty());
  app::gateway_returned(ana.app);
  CHECK_FALSE(ana.shows("Showing the members TalVerno has seen"));
  CHECK(ana.app.state<MemberSearch>().total == server.guild(KITCHEN).members.size());
}

TEST_CASE("more members that couldn't be loaded are asked for again when the gateway returns") {
  testing::Server server;
  make_community(server, 300);
  testing::SignedIn ana{server, "ana"};
  ana.click("Members");
  server.fault(discord::routes::search_members(KITCHEN, {}).path, {.status = 503});
  const auto& search = ana.app.state<MemberSearch>();
  // The first batch is already loaded, so the page doesn't fall back to the known members. Only
  // the request from the end fails.
  ana.app.state<MemberSearch>().page = search.page_count() - 1;
  CHECK(ana.shows("Couldn't load more members"));
  app::gateway_returned(ana.app);
  CHECK_FALSE(ana.shows("Couldn't load more members"));
  ana.app.state<MemberSearch>().page = search.page_count() - 1;
  server.settle();
  CHECK(search.rows.back().user.username == "ana");
}
