#include <doctest/doctest.h>

#include "app/navigation.h"
#include "discord/routes/members.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "testing/signed_in.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/guild_pages/members_state.h"

namespace {

using namespace discord::testing;
using ui::guild_pages::MemberSearch;

void make_community(testing::Server& server, int newcomers) {
  Guild& kitchen = server.guild(KITCHEN);
  kitchen.record.set("features", json::list({"COMMUNITY"}));
  for (int i = 0; i < newcomers; ++i)
    add_member(server.world, kitchen, add_resident(server.world, "guest" + std::to_string(i), "secret").id);
}

}

TEST_CASE("the members page loads more as it is paged, searches, and gives way to a channel") {
  testing::Server server;
  make_community(server, 300);
  testing::SignedIn ana{server, "ana"};
  const auto& search = ana.app.state<MemberSearch>();
  ana.click("Members");
  CHECK(search.members.size() == 250);
  ana.app.state<MemberSearch>().page = search.page_count() - 1;
  ana.frame();
  server.settle();
  CHECK(search.members.size() == server.guild(KITCHEN).members.size());

  ana.click("Search by username or ID");
  ana.type("guest299");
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
  CHECK(ana.app.state<MemberSearch>().members.front().user.username == "ana");
}

TEST_CASE("without an answer the members page shows those who are known") {
  testing::Server server;
  make_community(server, 0);
  testing::SignedIn ana{server, "ana"};
  server.fault(discord::routes::search_members(KITCHEN, {}).path, {.status = 403, .code = 50013});
  ana.click("Members");
  CHECK(ana.shows("Showing the members TalVerno has seen"));
  CHECK_FALSE(ana.app.state<MemberSearch>().members.empty());
}
