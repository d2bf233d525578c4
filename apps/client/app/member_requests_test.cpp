#include <doctest/doctest.h>

#include "app/member_requests.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "backend/commands/servers.h"
#include "discord/testing/edits.h"
#include "discord/testing/posts.h"
#include "discord/testing/records.h"
#include "store/members.h"
#include "testing/convergence/lost_line.h"

namespace {

using namespace discord::testing;
using namespace std::chrono_literals;

struct LargeServer : ::testing::LostLine {
  LargeServer() {
    // Large servers list only some of their members.
    server.gateway.mutate = [](const json::Value& data) { return data.has("ops") ? json::object({}) : data; };
    server.gateway.between_member_requests = 30s;
    pass(60s);
  }
  // A member who has written there while ana wasn't looking.
  Snowflake add_cook(const std::string& name, Snowflake channel) {
    Person& person = server.world.add_person(name, name);
    server.guild(KITCHEN).members[person.id] =
        json::object({{"nick", name + " the cook"}, {"roles", json::list({COOKS})}, {"joined_at", timestamp()}});
    keep_message(server.world, server.channel(channel), person, json::object({{"content", "soup"}}));
    return person.id;
  }
  std::string nick_of(Snowflake person) {
    const store::Member* member = store::member(ana.app.store(), KITCHEN, person);
    return member ? member->nick : "";
  }
};

}

TEST_CASE_FIXTURE(LargeServer, "members whom the service wouldn't look up yet are asked for again") {
  const Snowflake olga = add_cook("olga", RECIPES), pia = add_cook("pia", PANTRY);
  app::open_channel(ana.app, RECIPES);
  pass(5s);
  app::open_channel(ana.app, PANTRY);
  pass(5s);
  CHECK(nick_of(olga) == "olga the cook");
  CHECK(nick_of(pia) == "");
  pass(25s);
  CHECK(nick_of(pia) == "pia the cook");
}

TEST_CASE_FIXTURE(LargeServer, "people whom drafts mention are asked for with those who wrote, and so are friends") {
  const Snowflake olga = add_cook("olga", PANTRY), pia = add_cook("pia", PANTRY), rosa = add_cook("rosa", RECIPES);
  server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(pia), json::object({}));
  server.ask("pia", "PUT", "/users/@me/relationships/" + to_string(server.person("ana").id), json::object({}));
  app::draft(ana.app, GENERAL).text = "Ask <@" + to_string(olga) + ">";
  app::open_channel(ana.app, RECIPES);
  pass(5s);
  for (const Snowflake cook : {olga, pia, rosa}) CHECK(nick_of(cook) != "");
}

TEST_CASE_FIXTURE(LargeServer, "members are searched once typing pauses, and again if it was too soon") {
  size_t searches = 0;
  server.takes_command = [&](const backend::EventSender&, const base::Parcel& command) {
    searches += command.key() == &base::type_key<backend::commands::SearchGuildMembers>;
    return false;
  };
  const Snowflake olga = add_cook("olga", PANTRY), pia = add_cook("pia", PANTRY);
  for (const char* typed : {"o", "ol", "olg"}) app::search_members(ana.app, KITCHEN, typed);
  pass(1s);
  CHECK(searches == 1);
  CHECK(nick_of(olga) == "olga the cook");
  app::search_members(ana.app, KITCHEN, "pi");
  pass(5s);
  CHECK(nick_of(pia) == "");
  pass(30s);
  CHECK(nick_of(pia) == "pia the cook");
  pass(60s);
  CHECK(searches == 3);
}
