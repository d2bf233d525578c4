#include "testing/seated.h"

#include "discord/testing/voice_states.h"
#include "store/store.h"

namespace testing {

voice_call::VoiceCall& seat(Server& server, SignedIn& client, discord::model::Snowflake channel) {
  const store::Store& store = client.app.store();
  join_voice(server.world, server.channel(channel), store->me->id, store->gateway_session_id);
  server.settle();
  const auto now = std::chrono::steady_clock::now();
  return client.app.state<voice_call::Current>().call.emplace(
      voice_call::VoiceCall{.guild = server.channel(channel).guild,
                            .channel = channel,
                            .connected = true,
                            .encrypted = true,
                            .connected_at = now,
                            .first_connected_at = now,
                            .joined_at = now,
                            .gateway_sessions = {store->gateway_session_id},
                            .session_id = store->gateway_session_id});
}

}
