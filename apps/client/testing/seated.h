#pragma once

#include "calls/voice_call.h"
#include "testing/signed_in.h"

namespace testing {

// Puts the client into a connected call in that channel, both on the server and in the client's own state. No call
// engine runs.
voice_call::VoiceCall& seat(Server&, SignedIn&, discord::model::Snowflake channel);

}
