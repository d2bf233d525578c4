#pragma once

#include "calls/voice_call.h"
#include "testing/signed_in.h"

namespace testing {

// The client is in a connected call there, as the service and its own record see it. No engine runs.
voice_call::VoiceCall& seat(Server&, SignedIn&, discord::model::Snowflake channel);

}
