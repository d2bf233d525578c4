#pragma once

#include "calls/voice_call.h"

// An encrypted call is heard by whoever has its keys. The voice server says who that may be, the gateway whom the user
// sees: somebody whom only the first knows listens unseen.
namespace voice_call {

void look_for_unseen_listeners(App&, VoiceCall&);  // in every frame of a call
std::vector<Snowflake> unseen_listeners(const VoiceCall&);

}
