#pragma once

#include <vector>

#include "discord/testing/world.h"

namespace discord::testing {

// Several people react. Clients get one dispatch for all, as the service sends it for reactions within a moment.
void react_together(World&, Channel&, Snowflake message, const json::Value& emoji,
                    const std::vector<Snowflake>& people);

}
