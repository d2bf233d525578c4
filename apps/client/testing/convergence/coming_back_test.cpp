#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/awaited_channels.h"
#include "app/messages/message_requests.h"
#include "app/navigation.h"
#include "app/people/friend_changes.h"
#include "app/requests.h"
#include "discord/routes/channels.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "store/channels.h"
#include "store/read_states.h"
#include "testing/convergence/lost_line.h"
#include "ui/soundboard/sound_lists.h"

// Somebody leaves and comes back. Their client must then show what a new client would show.
namespace {

using namespace discord::testing;
using namespace std::chrono_literals;

struct Back : testing::LostLine {
  Snowflake conversation = talk();

  Snowflake talk() {
    const json::Value people = json::list({to_string(server.person("ana").id)});
    const auto made = server.ask("ben", "POST", "/users/@me/channels", json::object({{"recipients", people}}));
    write(id_of(made.body["id"]));
    return id_of(made.body["id"]);
  }
  void write(Snowflake channel) {
    post_message(server.world, server.channel(channel), server.person("ben"), json::object({{"content", "soup"}}));
    server.settle();
  }
  void close() {
    app::request(ana.app, discord::routes::close_conversation(conversation));
    server.settle();
  }
};

}

TEST_CASE_FIXTURE(Back, "a conversation that was closed goes on with all that is unread in it") {
  close();
  REQUIRE_FALSE(store::channel(ana.app.store(), conversation));
  CHECK(store::unread_mention_count(ana.app.store()) == 0);
  write(conversation);
  CHECK(store::unread_mention_count(ana.app.store()) == 2);
}

TEST_CASE_FIXTURE(Back, "a conversation that was closed while the gateway was away isn't opened by a reload") {
  app::open_view(ana.app, {}, conversation);
  server.settle();
  be_cut_off(1);
  server.gateway.forget();
  close();
  app::reload_account(ana.app);
  pass(10s);
  REQUIRE_FALSE(ana.app.store()->guilds.empty());
  CHECK_FALSE(store::channel(ana.app.store(), conversation));
}

TEST_CASE_FIXTURE(Back, "a conversation that is closed right after its message request was accepted stays closed") {
  server.weather = [](const Seen& request) {
    return request.path.ends_with("/recipients/@me") ? Fate::LateRequest : Fate::Fine;
  };
  app::answer_message_request(ana.app, conversation, true);
  app::close_conversation(ana.app, conversation);
  server.settle();
  server.weather = {};
  server.release();
  pass(5s);
  CHECK(is_closed_for(server.channel(conversation), server.person("ana").id));
  CHECK_FALSE(store::channel(ana.app.store(), conversation));
}

TEST_CASE_FIXTURE(Back, "a conversation that is closed without a line shows what was written there meanwhile") {
  server.weather = [](const Seen&) { return Fate::LostRequest; };
  be_cut_off(8);
  app::close_conversation(ana.app, conversation);
  pass(30s);
  write(conversation);
  pass(30s);
  server.weather = {};
  pass(20s);
  CHECK(store::channel(ana.app.store(), conversation));
  CHECK(store::unread_mention_count(ana.app.store()) == 2);
}

TEST_CASE_FIXTURE(Back, "a message of one's own that another device deletes takes no unread one off the badge") {
  const std::string messages = "/channels/" + to_string(conversation) + "/messages";
  const json::Value own = server.ask("ana", "POST", messages, json::object({{"content", "leek"}})).body["id"];
  write(conversation);
  const json::Value first = server.channel(conversation).messages.front()["id"];
  server.ask("ana", "POST", messages + "/" + std::string(first.text()) + "/ack", json::object({{"manual", true}}));
  server.gateway.forget();
  server.gateway.drop({});
  pass(10s);
  REQUIRE(store::mention_count(ana.app.store(), conversation) == 1);
  server.ask("ana", "DELETE", messages + "/" + std::string(own.text()));
  pass(3s);
  CHECK(store::mention_count(ana.app.store(), conversation) == 1);
}

TEST_CASE_FIXTURE(Back, "a mention that the gateway tells again after a resume counts once") {
  const uint32_t before = store::unread_mention_count(ana.app.store());
  write(conversation);
  server.gateway.told_again = 5;
  server.gateway.drop({});
  pass(20s);
  CHECK(store::unread_mention_count(ana.app.store()) == before + 1);
}

TEST_CASE_FIXTURE(Back, "the soundboard has what was added while its user was no member of the server") {
  const auto count = [&] {
    ui::soundboard::request_guild_sounds(ana.app);
    server.settle();
    return ana.app.state<ui::soundboard::GuildSounds>().lists[KITCHEN].size();
  };
  const size_t before = count();
  Guild& kitchen = server.guild(KITCHEN);
  const Snowflake me = server.person("ana").id;
  remove_member(server.world, kitchen, me);
  server.settle();
  auto& sounds = kitchen.collections["soundboard_sounds"];
  sounds.push_back(merged(sounds.front(), json::object({{"sound_id", "77"}, {"name", "Spoon"}})));
  clock.pass(2s);
  add_member(server.world, kitchen, me);
  server.settle();
  CHECK(count() == before + 1);
}

TEST_CASE_FIXTURE(Back, "a mention counts here as it does at the service while a block is on its way") {
  const Snowflake ben = server.person("ben").id;
  const auto mentions = [&] { return store::unread_mention_count(ana.app.store()); };
  const auto at_the_service = [&] { return server.person("ana").mentions[conversation]; };
  const uint32_t before = mentions();
  server.weather = [](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : Fate::LateRequest; };
  app::block_user(ana.app, ben);
  server.settle();
  write(conversation);
  CHECK(mentions() == before + 1);
  CHECK(mentions() == at_the_service());
  server.weather = {};
  server.release();
  server.settle();
  server.weather = [](const Seen& seen) { return seen.method == "GET" ? Fate::Fine : Fate::LateRequest; };
  app::unblock_user(ana.app, ben);
  server.settle();
  write(conversation);
  CHECK(mentions() == at_the_service());
}
