#pragma once

#include "discord/testing/world.h"

namespace discord::testing {

inline constexpr Snowflake CROWD{300};    // the server of 3,000
inline constexpr Snowflake CHATTER{301};  // its longest channel
inline constexpr Snowflake CHARTS{302};   // full of embeds

// What ana has gathered in ten years: 200 servers with 24,000 channels, 300 friends, 200 conversations, a server of
// 3,000 members and a channel with 10,000 messages. For a furnished world.
void burden(World&);

}
