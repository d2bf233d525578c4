#pragma once

#include <vector>

#include "discord/testing/world.h"

namespace discord::testing {

// As the service tells it when several people react within a moment.
void react_together(World&, Channel&, Snowflake message, const json::Value& emoji,
                    const std::vector<Snowflake>& people);

}
