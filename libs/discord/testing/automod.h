#pragma once

#include "discord/testing/call.h"

namespace discord::testing {

// What the server's AutoMod rules do about the message that the call sends: an alert, a timeout, a refusal. Rules of
// words and of mentions count; the service's own lists aren't known here.
void apply_automod(Call&, const Channel&);

}
