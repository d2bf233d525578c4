#pragma once

#include "app/app.h"
#include "store/voice_states.h"

namespace app {

using discord::model::Snowflake;

// Mutes or deafens somebody in a guild's calls, or ends it. It shows at once.
void impose(App&, Snowflake guild, Snowflake user, store::Imposed, bool on);

}
