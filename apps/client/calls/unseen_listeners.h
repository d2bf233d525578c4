#pragma once

#include "calls/voice_call.h"

// Everybody who has the keys of an encrypted call can hear it. The voice server says who has them, the gateway says who
// is shown. Somebody known only to the voice server listens unseen.
namespace voice_call {

void look_for_unseen_listeners(App&, VoiceCall&);  // in every frame of a call
std::vector<Snowflake> unseen_listeners(const VoiceCall&);

}
