#include "testing/seated.h"

#include "discord/testing/voice_states.h"
#include "store/store.h"

namespace testing {

voice_call::VoiceCall& seat(Server& server, SignedIn& client, discord::model::Snowflake channel) {
  const store::Store& store = client.app.store();
  const auto guild = server.channel(channel).guild;
  auto& [course, call] = client.app.state<voice_call::Current>();
  course.wish = {.seat = {guild, channel}, .was_granted = true, .was_connected = true};
  join_voice(server.world, server.channel(channel), store->me->id, store->gateway_session_id);
  server.settle();
  const auto now = std::chrono::steady_clock::now();
  course.line = voice_call::course::Connected{.attempt = 1, .since = now};
  return call.emplace(voice_call::VoiceCall{.guild = guild,
                                            .channel = channel,
                                            .connected = true,
                                            .encrypted = true,
                                            .first_connected_at = now,
                                            .joined_at = now});
}

}
