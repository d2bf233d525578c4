#pragma once

#include "backend/commands/voice.h"
#include "backend/network_side.h"

// The account's voice state, as the gateway hears of it.
namespace backend {

void update_voice_state(NetworkSide&, commands::UpdateVoiceState&&);
void set_mute_deaf(NetworkSide&, commands::SetMuteDeaf&&);

}
