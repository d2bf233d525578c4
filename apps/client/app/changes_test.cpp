#include <doctest/doctest.h>

#include "app/changes.h"
#include "app/messages/message_requests.h"
#include "app/messages/send_message.h"
#include "app/toasts.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "backend/read_account.h"
#include "discord/routes/bans.h"
#include "discord/routes/channel_settings.h"
#include "discord/routes/channels.h"
#include "discord/routes/members.h"
#include "discord/testing/voice_states.h"
#include "store/channels.h"
#include "testing/client.h"
#include "testing/convergence/lost_line.h"

namespace {

using app::App, backend::commands::HttpRequest;

struct Shown {
  int vote = 0;
};

int put(App& app, int vote, app::AsOf) {
  return std::exchange(app.state<Shown>().vote, vote);
}

struct Voter : testing::Client {
  int& shown = app.state<Shown>().vote;

  std::string vote(int vote) {
    app::change(app, discord::routes::ban({10}, {7}, 0, ""), vote, put, "Couldn't vote: {error}");
    const std::string key = sent<HttpRequest>().key;
    forget_sent();
    return key;
  }
  void answer(const std::string& key, bool is_taken) {
    receive(backend::events::RequestDone{key, is_taken ? ApiResult<json::Value>(json::Value())
                                                       : std::unexpected(app::ApiError({"No"}, 403, 50013))});
  }
};

}

TEST_CASE("of changes shown early, the last one that the server took remains") {
  struct Outcome {
    int vote;  // 1 or 2
    bool is_taken;
  };
  const struct {
    Outcome first, second;
    int remains;
  } cases[] = {{{1, false}, {2, false}, 0}, {{2, false}, {1, false}, 0}, {{1, true}, {2, false}, 1},
               {{2, false}, {1, true}, 1},  {{1, false}, {2, true}, 2},  {{2, true}, {1, false}, 2}};
  Voter client;
  for (const auto& [first, second, remains] : cases) {
    client.shown = 0;
    const std::string keys[] = {"", client.vote(1), client.vote(2)};
    CHECK(client.shown == 2);
    for (const Outcome& outcome : {first, second}) client.answer(keys[outcome.vote], outcome.is_taken);
    CHECK(client.shown == remains);
  }
  CHECK(client.app.state<app::Toasts>().list.back().text.shown() == "Couldn't vote: No");
}

TEST_CASE_FIXTURE(Voter, "what is replaced beneath changes shows again once they are refused") {
  const std::string first = vote(1), second = vote(2);
  app::replace_beneath_changes(app, [&] {
    CHECK(shown == 0);
    shown = 5;
  });
  CHECK(shown == 2);
  answer(first, false);
  CHECK(shown == 2);
  answer(second, false);
  CHECK(shown == 5);
}

TEST_CASE_FIXTURE(Voter, "a conversation that is told of after READY is back when declining it is refused") {
  const auto tell = [&](const char* name, const char* data) {
    receive(backend::events::Gateway{discord::gateway::Dispatch{name, data}});
  };
  const auto is_there = [&] { return store::channel(app.store(), {77}) != nullptr; };
  tell("CHANNEL_CREATE", R"({"id": "77", "type": 1, "is_message_request": true})");
  REQUIRE(is_there());
  forget_sent();
  app::answer_message_request(app, {77}, false);
  const std::string key = sent<HttpRequest>().key;
  receive(backend::read_ready(R"({"user": {"id": "1", "username": "ana"}})"));
  tell("READY_SUPPLEMENTAL", R"({"lazy_private_channels": [{"id": "77", "type": 1, "is_message_request": true}]})");
  CHECK_FALSE(is_there());
  answer(key, false);
  CHECK(is_there());
}

TEST_CASE_FIXTURE(testing::LostLine, "who disconnects somebody from voice does so once, and now or not at all") {
  using namespace discord::testing;
  using namespace std::chrono_literals;
  const Snowflake dan = server.person("dan").id;
  const auto is_in_voice = [&] { return voice_state_of(server.world, dan) != nullptr; };
  const auto disconnect = [&] {
    app::request(ana.app, discord::routes::disconnect_from_voice(KITCHEN, dan), "Couldn't disconnect them: {e}");
  };
  join_voice(server.world, server.channel(LOUNGE), dan);
  server.weather = [](const Seen& seen) { return seen.method == "PATCH" ? Fate::LateRequest : Fate::Fine; };
  disconnect();
  disconnect();
  server.settle();
  server.weather = nullptr;
  server.release();
  server.settle();
  CHECK(server.seen("/guilds/100/members/").size() == 1);
  CHECK_FALSE(is_in_voice());

  join_voice(server.world, server.channel(LOUNGE), dan);
  server.weather = [](const Seen&) { return Fate::LostRequest; };
  be_cut_off(6);
  disconnect();
  pass(20s);
  CHECK(errors() == 1);
  server.weather = nullptr;
  pass(90s);
  CHECK(is_in_voice());
}

TEST_CASE_FIXTURE(testing::LostLine,
                  "a channel loses permissions and is deleted at once, though my message there is late") {
  using namespace discord::testing;
  server.weather = [](const Seen& seen) { return seen.method == "POST" ? Fate::LateRequest : Fate::Fine; };
  app::send_message(ana.app, GENERAL, "Nobody else shall hear this.");
  server.settle();
  discord::routes::Call removal = discord::routes::any_set_overwrite(GENERAL, server.person("dan").id);
  removal.method = discord::http::Method::Delete;
  app::request(ana.app, removal);
  app::request(ana.app, discord::routes::delete_channel(GENERAL));
  server.settle();
  CHECK(server.seen("/channels/111/permissions/").size() == 1);
  CHECK(server.seen("/channels/111").back().path == "/channels/111");
}
