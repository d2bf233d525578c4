#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/people/member_list_subscription.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "store/guilds.h"
#include "store/members.h"
#include "testing/convergence/lost_line.h"
#include "testing/signed_in.h"

using namespace discord::testing;
using namespace std::chrono_literals;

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

TEST_CASE_FIXTURE(testing::LostLine, "member lists: the open one is alive again after an outage") {
  Guild& kitchen = server.guild(KITCHEN);
  const auto let_in = [&](const char* name) {
    add_member(server.world, kitchen, server.world.add_person(name, name).id);
  };
  CHECK(ana.shows("ben"));
  SUBCASE("of the connection, until the session was lost") {
    server.gateway.forget();
    be_cut_off(3);
    let_in("yves");
  }
  SUBCASE("of the server") {
    server.world.tell_guild(kitchen, "GUILD_DELETE", json::object({{"id", KITCHEN}, {"unavailable", true}}));
    let_in("yves");
    for (const auto& [id, member] : kitchen.members)
      server.world.tell(id, "GUILD_CREATE", joined_guild_record(server.world, kitchen, id));
  }
  pass(30s);
  CHECK(ana.shows("yves"));
  let_in("zoe");
  pass(1s);
  CHECK(ana.shows("zoe"));
}

TEST_CASE("member lists: that of other permissions is asked for if the service doesn't send it by itself") {
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  bool is_silent = true;
  server.gateway.mutate = [&](const json::Value& data) {
    return data.has("ops") && std::exchange(is_silent, false) ? json::object({}) : data;
  };
  const auto rule = [](Snowflake whom, int type, const char* allow, const char* deny) {
    return json::object({{"id", whom}, {"type", type}, {"allow", allow}, {"deny", deny}});
  };
  const json::Value rules = json::list({rule(KITCHEN, 0, "0", "1024"), rule(server.person("ben").id, 1, "1024", "0")});
  change_channel(server.world, server.channel(GENERAL), json::object({{"permission_overwrites", rules}}));
  server.settle();
  CHECK_FALSE(is_silent);
  CHECK(store::member_list(ben.app.store(), GENERAL));
}

TEST_CASE("member lists: what one channel has brought of a list stays current beside the others that share it") {
  testing::Server server;
  const auto let_in = [&](const std::string& name) {
    add_member(server.world, server.guild(KITCHEN), server.world.add_person(name, name).id);
  };
  for (int i = 100; i < 210; ++i) let_in("guest " + std::to_string(i));
  testing::SignedIn ben{server, "ben"};
  app::widen_member_list(ben.app, GENERAL, 2);
  server.settle();
  app::open_channel(ben.app, RECIPES);
  server.settle();

  let_in("zoe");
  server.settle();
  const store::MemberList* list = store::member_list(ben.app.store(), RECIPES);
  REQUIRE(list);
  const auto* last = std::get_if<store::ListedMember>(&list->items.back());
  REQUIRE(last);
  CHECK(last->user.username == "zoe");
}

TEST_CASE("member lists: that of a thread's channel stays current beside the thread") {
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  const json::Value soup = json::object({{"name", "Soup"}, {"type", 11}});
  const auto made = server.ask("ben", "POST", "/channels/111/threads", soup);
  server.settle();
  app::open_channel(ben.app, id_of(made.body["id"]));
  server.settle();
  add_member(server.world, server.guild(KITCHEN), server.world.add_person("zoe", "zoe").id);
  CHECK(ben.shows("zoe"));
}
