#pragma once

#include "discord/testing/call.h"

namespace discord::testing {

// Applies the guild's AutoMod rules to the message that the call sends: an alert, a timeout or a refusal. Only rules
// about words and mentions count, since the service's own word lists aren't known here.
void apply_automod(Call&, const Channel&);

}
