#include "backend/voice_commands.h"

#include "backend/gateway_payloads.h"
#include "base/log.h"

namespace backend {

void update_voice_state(NetworkSide& side, commands::UpdateVoiceState&& state) {
  side.session->gateway.send(voice_state_payload(state));
  side.voice = state.channel ? std::optional(state) : std::nullopt;
}

void set_mute_deaf(NetworkSide& side, commands::SetMuteDeaf&& set) {
  if (!side.voice)
    return log::info("talverno::backend", "voice: mute/deafen changed but no voice channel is known to the backend");
  side.voice->self_mute = set.self_mute;
  side.voice->self_deaf = set.self_deaf;
  side.session->gateway.send(voice_state_payload(*side.voice));
}

}
