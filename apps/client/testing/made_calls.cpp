/*
 * Stands in for the call engine by hooking into the test server. A start command is answered at
 * once with Connected or Ended, and a dismissal by the server later ends the call that was noted
 * for that user.
 */
#include "testing/made_calls.h"

#include "backend/commands/voice.h"
#include "backend/events/voice.h"
#include "discord/testing/voice_states.h"

namespace testing {

using backend::events::Voice, discord::model::Snowflake, voice::Failure;

MadeCalls::MadeCalls(Server& server) : server_(server) {
  // Both hooks keep `this`, so this object must outlive their use.
  server.takes_command = [this](const auto& client, const base::Parcel& command) { return take(client, command); };
  server.world.state<discord::testing::VoiceRooms>().dismiss = [this](uint64_t, uint64_t user) {
    dismiss(Snowflake{user});
  };
}

bool MadeCalls::take(const backend::EventSender& client, const base::Parcel& command) {
  if (command.key() != &base::type_key<backend::commands::StartVoiceCall>) return false;
  const auto& start = command.look<backend::commands::StartVoiceCall>();
  const auto* seat = voice_state_of(server_.world, start.user);
  // The user must be in a voice channel with the same session.
  const bool is_valid = seat && seat->session == start.session_id;
  client.send(is_valid ? Voice{start.attempt, voice::Connected{}}
                       : Voice{start.attempt, voice::Ended{Failure{"Session is no longer valid"}}});
  // A newer attempt replaces the user's older one.
  if (is_valid) lines_.insert_or_assign(start.user, Line{client, start.attempt});
  return true;
}

void MadeCalls::dismiss(Snowflake user) {
  // Taken out of the map first, so a second dismissal sends nothing.
  if (const auto line = lines_.extract(user))
    line.mapped().client.send(Voice{line.mapped().attempt, voice::Ended{Failure{"dismissed", Failure::SentAway}}});
}

}
