#include <doctest/doctest.h>

#include "backend/events/session.h"
#include "store/voice_states.h"
#include "testing/client.h"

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
