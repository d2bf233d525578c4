#pragma once

#include <optional>

#include "calls/voice_call.h"

namespace backend::events {
struct Voice;
}

// The call after the join: the service names a session and a server, the engine connects, and what fails is tried anew.
namespace voice_call {

inline constexpr const char* LOG = "talverno::voice_call";

bool is_gateway_away(App&);  // then nobody hears what is sent, and a call waits
void send_voice_state(App&, std::optional<Snowflake> guild, std::optional<Snowflake> channel);
void drop_call(App&);  // with camera and streams; the service isn't told

// What the gateway says of the account's voice state, from this client or another.
struct OwnVoiceState {
  std::optional<Snowflake> guild, channel;
  std::optional<std::string> session_id;
};
void own_state_changed(App&, const OwnVoiceState&);
void server_assigned(App&, std::optional<Snowflake> guild, std::optional<VoiceServer>);
void check_session_renewed(App&);  // after READY

void handle_voice_event(App&, backend::events::Voice&&);
void update_call(App&, toolkit::Context&);  // each frame

// Before the program ends: says goodbye, and leaves the offer to reconnect.
void hang_up_at_exit(App&);

}
