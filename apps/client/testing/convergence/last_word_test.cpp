#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/desktop/leaving.h"
#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "app/people/friend_changes.h"
#include "app/people/invites.h"
#include "discord/model/error_code.h"
#include "discord/testing/edits.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "testing/convergence/lost_line.h"
#include "ui/guild_menu/mark_read.h"

// A change that waits for its turn is replaced by a later one of the same user. It is sent even after a change of
// account.
namespace {

using namespace std::chrono_literals;
using namespace discord::testing;
using store::RelationshipType;

struct LastWord : testing::LostLine {
  Snowflake dan = server.person("dan").id, finn = server.person("finn").id;

  void asks_ana(const char* who) {
    const std::string ana_id = to_string(server.person("ana").id);
    server.ask(who, "PUT", "/users/@me/relationships/" + ana_id, json::object({}));
    server.settle();
  }
  RelationshipType with(Snowflake user) { return relationship(server.person("ana"), user); }

  Snowflake post(Snowflake channel) {
    const auto record =
        post_message(server.world, server.channel(channel), server.person("ben"), json::object({{"content", "leek"}}));
    return *discord::model::id_from(record["id"]);
  }
  size_t invites() {
    size_t count = 0;
    for (const auto& [id, channel] : server.world.channels)
      for (const json::Value& message : channel.messages) count += message["content"].text().contains("/invite/");
    return count;
  }
};

}

TEST_CASE_FIXTURE(LastWord, "a block stays, whatever waited for the same person") {
  bool adds = true;
  SUBCASE("friend requests to two people") {}
  SUBCASE("requests of two people that are ignored") {
    adds = false;
    asks_ana("finn");
    asks_ana("dan");
  }
  app::change_friendship(ana.app, finn, adds, "Friends");
  app::change_friendship(ana.app, dan, adds, "Friends");
  pass(500ms, 100ms);
  app::block_user(ana.app, dan);
  CHECK_FALSE(app::is_changing_friendship(ana.app, dan));
  pass(15s);
  CHECK(with(dan) == RelationshipType::Blocked);
  CHECK(with(finn) == (adds ? RelationshipType::Outgoing : RelationshipType::None));
  CHECK(errors() == 0);
}

TEST_CASE_FIXTURE(LastWord, "what is marked as unread stays so, whatever older mark waits") {
  app::open_channel(ana.app, RECIPES);
  pass(3s);
  app::open_channel(ana.app, GENERAL);
  pass(3s);
  const Snowflake newest = post(RECIPES);
  std::string held;
  SUBCASE("of the channel, behind another one's") {
    held = "/channels/111/";
    post(GENERAL);
    pass(2s);
    app::open_channel(ana.app, RECIPES);
  }
  SUBCASE("of the whole server") {
    held = "/read-states/ack-bulk";
    server.settle();
    ui::guild_menu::mark_servers_read(ana.app, std::array{KITCHEN});
  }
  server.weather = [&, is_lost = false](const Seen& request) mutable {
    return request.path.starts_with(held) && !std::exchange(is_lost, true) ? Fate::LostRequest : Fate::Fine;
  };
  server.settle();
  app::mark_unread_from(ana.app, RECIPES, newest);
  app::open_channel(ana.app, GENERAL);
  pass(20s);
  CHECK(server.person("ana").last_read[RECIPES] < newest);
}

TEST_CASE_FIXTURE(LastWord, "a mark that is on its way outlasts a reload and a change of account") {
  const Snowflake newest = post(RECIPES);
  app::open_channel(ana.app, RECIPES);
  pass(3s);
  app::open_channel(ana.app, GENERAL);
  REQUIRE(server.person("ana").last_read[RECIPES] == newest);
  server.weather = [](const Seen& request) { return request.method == "GET" ? Fate::Fine : Fate::LostRequest; };
  app::mark_unread_from(ana.app, RECIPES, newest);
  server.settle();
  SUBCASE("a reload") {
    app::reload_account(ana.app);
    pass(3s);
    CHECK(store::channel_unread(ana.app.store(), RECIPES));
  }
  SUBCASE("a change of account") {
    app::login_with_token(ana.app, Person(server.person("ben")).token, server.world.address);
    pass(3s);
  }
  server.weather = {};
  pass(30s);
  CHECK(server.person("ana").last_read[RECIPES] < newest);
}

TEST_CASE_FIXTURE(LastWord, "what another device marks as unread stays so, though an older mark has no answer yet") {
  const Snowflake newest = post(RECIPES);
  server.settle();
  Fate fate = Fate::LateAnswer;
  bool reloads = false;
  SUBCASE("at a reload") {
    reloads = true;
  }
  SUBCASE("and would be repeated") {
    fate = Fate::LostAnswer;
  }
  server.weather = [=](const Seen& one) { return one.path.ends_with("/ack") ? fate : Fate::Fine; };
  app::mark_channel_read(ana.app, RECIPES);
  server.settle();
  REQUIRE(server.person("ana").last_read[RECIPES] == newest);
  server.weather = {};
  server.ask("ana", "POST", "/channels/112/messages/112/ack", json::object({{"manual", true}}));
  server.settle();
  if (reloads) app::reload_account(ana.app);
  pass(20s);
  CHECK(store::channel_unread(ana.app.store(), RECIPES));
  CHECK(server.person("ana").last_read[RECIPES] < newest);
}

TEST_CASE_FIXTURE(LastWord,
                  "what is marked as unread stays so, though the gateway tells late that all above it was read") {
  app::open_channel(ana.app, RECIPES);
  const Snowflake above = post(RECIPES);
  pass(3s);
  server.weather = [](const Seen& one) { return one.path.ends_with("/ack") ? Fate::LateAnswer : Fate::Fine; };
  const Snowflake newest = post(RECIPES);
  pass(2s);
  REQUIRE(server.person("ana").last_read[RECIPES] == newest);
  SUBCASE("before that mark is sent") {}
  SUBCASE("after its request was lost") {
    server.weather = [](const Seen&) { return Fate::LostRequest; };
    server.release();
  }
  app::mark_unread_from(ana.app, RECIPES, newest);
  server.settle();
  server.world.tell(server.person("ana").id, "MESSAGE_ACK",
                    json::object({{"channel_id", RECIPES}, {"message_id", above}, {"mention_count", 0}}));
  server.settle();
  server.weather = {};
  server.release();
  pass(20s);
  CHECK(server.person("ana").last_read[RECIPES] == above);
  CHECK(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(LastWord, "what is read again after it was marked as unread stays so, though the gateway is late") {
  const Snowflake newest = post(RECIPES);
  server.settle();
  app::mark_channel_read(ana.app, RECIPES);
  server.settle();
  server.weather = [](const Seen& one) { return one.path.ends_with("/ack") ? Fate::LateAnswer : Fate::Fine; };
  app::mark_unread_from(ana.app, RECIPES, newest);
  server.settle();
  REQUIRE(server.person("ana").last_read[RECIPES] < newest);
  app::mark_channel_read(ana.app, RECIPES);
  server.world.tell(server.person("ana").id, "MESSAGE_ACK",
                    json::object({{"channel_id", RECIPES}, {"message_id", newest}}));
  server.settle();
  server.weather = {};
  server.release();
  pass(20s);
  CHECK(server.person("ana").last_read[RECIPES] == newest);
  CHECK_FALSE(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(LastWord, "what is read with its whole server stays so, though it has just been marked as unread") {
  const Snowflake newest = post(RECIPES);
  server.settle();
  server.weather = [](const Seen& one) { return one.path.ends_with("/ack") ? Fate::LostRequest : Fate::Fine; };
  app::mark_unread_from(ana.app, RECIPES, newest);
  server.settle();
  server.weather = {};
  ui::guild_menu::mark_servers_read(ana.app, std::array{KITCHEN});
  server.settle();
  post_message(server.world, server.channel(RECIPES), server.person("ana"), json::object({{"content", "leek"}}));
  pass(20s);
  CHECK_FALSE(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(LastWord, "what another device has read stays so, though an older mark is repeated") {
  post(RECIPES);
  server.settle();
  server.weather = [](const Seen& one) { return one.path.ends_with("/ack") ? Fate::LostRequest : Fate::Fine; };
  app::mark_channel_read(ana.app, RECIPES);
  server.settle();
  SUBCASE("with the gateway there") {}
  SUBCASE("while the session was lost") {
    server.gateway.forget();
  }
  SUBCASE("before the gateway is there again") {
    be_cut_off(9);
  }
  server.weather = {};
  const Snowflake newest = post(RECIPES);
  server.ask("ana", "POST", "/channels/112/messages/" + to_string(newest) + "/ack", json::object({}));
  server.settle();
  pass(120s);
  CHECK(server.person("ana").last_read[RECIPES] == newest);
  CHECK_FALSE(store::channel_unread(ana.app.store(), RECIPES));
}

TEST_CASE_FIXTURE(LastWord, "a mark that was made on a dead line arrives once the line is back") {
  const Snowflake newest = post(RECIPES);
  server.settle();
  server.weather = [](const Seen&) { return Fate::LostRequest; };
  server.gateway.hold(true);
  ui::guild_menu::mark_servers_read(ana.app, std::array{KITCHEN});
  pass(70s);
  server.weather = {};
  server.gateway.hold(false);
  pass(20s);
  CHECK(server.person("ana").last_read[RECIPES] == newest);
}

TEST_CASE_FIXTURE(LastWord, "invites that wait count as on their way, and go on in another account") {
  for (const char* name : {"cleo", "dan", "eve"}) app::invite_user(ana.app, KITCHEN, server.person(name).id);
  CHECK(app::losses(ana.app).any());
  server.settle();
  CHECK(invites() == 1);
  CHECK(app::losses(ana.app).any());
  const Person ben = server.person("ben");
  app::login_with_token(ana.app, ben.token, server.world.address);
  pass(10s);
  CHECK(invites() == 3);
  CHECK_FALSE(app::losses(ana.app).any());
}

TEST_CASE_FIXTURE(LastWord, "an account whose server is down holds up no other's friend changes and invites") {
  const std::string down = server.person("ana").token, ben = server.person("ben").token;
  server.weather = [=](const Seen& request) {
    return net::find_header(request.headers, "authorization") == down ? Fate::LostRequest : Fate::Fine;
  };
  be_cut_off(2);
  app::change_friendship(ana.app, finn, false, "Friends");
  app::invite_user(ana.app, KITCHEN, finn);
  server.settle();
  app::login_with_token(ana.app, ben, server.world.address);
  pass(5s);
  app::change_friendship(ana.app, dan, true, "Friends");
  app::invite_user(ana.app, KITCHEN, dan);
  pass(5s);
  CHECK(relationship(server.person("ben"), dan) == RelationshipType::Outgoing);
  CHECK(invites() == 1);
}

TEST_CASE_FIXTURE(LastWord, "strangers' requests are asked about one after the other, by name") {
  asks_ana("dan");
  asks_ana("finn");
  for (const Snowflake user : {dan, finn})
    server.fault("/users/@me/relationships/" + to_string(user),
                 {.status = 400, .code = discord::model::error_code::STRANGER_NEEDS_CONFIRMING});
  app::change_friendship(ana.app, dan, true, "Friends");
  app::change_friendship(ana.app, finn, true, "Friends");
  pass(5s);
  CHECK(server.seen("/users/@me/relationships/").back().body == "{}");  // not confirmed yet
  for (const char* name : {"Dan Okafor", "finn"}) {
    REQUIRE(ana.shows("Accept friend request?"));
    CHECK(ana.shows(name));
    ana.click("Accept");
    pass(3s);
  }
  pass(10s);
  CHECK(with(dan) == RelationshipType::Friend);
  CHECK(with(finn) == RelationshipType::Friend);
}

TEST_CASE_FIXTURE(LastWord, "a mark is repeated less and less often while the service has trouble") {
  post(RECIPES);
  server.settle();
  size_t asked = 0;
  server.weather = [&](const Seen& seen) {
    asked += seen.path.ends_with("/ack-bulk");
    return Fate::Fine;
  };
  server.fault("/read-states/ack-bulk", {.status = 503, .times = 1000});
  ui::guild_menu::mark_servers_read(ana.app, std::array{KITCHEN});
  pass(300s);
  CHECK(asked > 5);
  CHECK(asked < 20);
}
