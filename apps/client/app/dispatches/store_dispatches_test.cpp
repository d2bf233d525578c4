#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/requests.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "store/voice_states.h"
#include "testing/client.h"
#include "testing/signed_in.h"

TEST_CASE("a server that has gone takes its channel along, open among the favourites, too") {
  using discord::model::Snowflake;
  testing::Client client;
  app::open_view(client.app, app::FAVOURITES, Snowflake{23});
  client.receive(backend::events::Gateway{discord::gateway::Dispatch{"GUILD_DELETE", R"({"id": "20"})"}});
  CHECK(app::place(client.app).channel == Snowflake{32});
}

TEST_CASE("an open thread that is active no more stays open, unless it was deleted") {
  using discord::model::Snowflake;
  testing::Client client;
  const auto dispatch = [&](const char* name, const char* data) {
    client.receive(backend::events::Gateway{discord::gateway::Dispatch{name, data}});
  };
  dispatch("THREAD_CREATE", R"({"id": "99", "type": 11, "name": "ideas", "guild_id": "10", "parent_id": "13"})");
  app::open_channel(client.app, Snowflake{99});
  dispatch("THREAD_LIST_SYNC", R"({"guild_id": "10", "threads": []})");
  CHECK(app::place(client.app).channel == Snowflake{99});
  const auto asked = client.sent<backend::commands::HttpRequest>();
  REQUIRE(asked.path == "/channels/99");
  client.receive(
      backend::events::RequestDone{asked.key, std::unexpected(app::ApiError({"Unknown Channel"}, 404, 10003))});
  CHECK(app::place(client.app).channel == Snowflake{13});
}

TEST_CASE("who comes into a voice channel or leaves it shows at once") {
  using discord::model::Snowflake;
  constexpr Snowflake HANGOUT{16};
  testing::Client client;
  const auto dispatch = [&](const char* name, const char* data) {
    client.receive(backend::events::Gateway{discord::gateway::Dispatch{name, data}});
    return store::voice_members(client.app.store(), HANGOUT).size();
  };
  REQUIRE(store::voice_members(client.app.store(), HANGOUT).size() == 1);
  CHECK(dispatch("VOICE_STATE_UPDATE", R"({"guild_id": "10", "user_id": "1001", "channel_id": "16"})") == 2);
  CHECK(dispatch("VOICE_STATE_UPDATE_BATCH", R"({"voice_states": [
                   {"guild_id": "10", "user_id": "1001", "channel_id": null}, 5,
                   {"guild_id": "10", "user_id": "1002", "channel_id": null}]})") == 0);
}

TEST_CASE("one's own new name on another device shows here, too") {
  testing::Client client;
  const discord::model::User before = *client.app.store()->me;
  client.receive(backend::events::Gateway{discord::gateway::Dispatch{
      "USER_UPDATE", R"({"id": ")" + to_string(before.id) + R"(", "global_name": "New Name"})"}});
  CHECK(client.app.store()->me->global_name == "New Name");
  CHECK(client.app.store()->me->avatar == before.avatar);
}

TEST_CASE("what a banned person wrote goes with them") {
  using namespace discord::testing;
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.ask("ben", "POST", "/channels/111/messages", json::object({{"content", "buy my knives"}}));
  REQUIRE(ana.shows("buy my knives"));
  server.ask("cleo", "PUT", "/guilds/100/bans/" + to_string(server.person("ben").id),
             json::object({{"delete_message_seconds", 3600}}));
  CHECK_FALSE(ana.shows("buy my knives"));
  ana.click("recipes");
  ana.click("general");
  CHECK_FALSE(ana.shows("buy my knives"));
}
