#pragma once

#include "discord/model/guild_settings.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> set_mfa_level(Snowflake guild, uint8_t level);  // for the owner alone

inline constexpr Snowflake CHANNEL_TO_CREATE{1};  // asks the service to create the channel

struct CommunityBasics {
  Snowflake rules_channel, updates_channel;
  bool notifies_only_of_mentions = true;
};

// The service wants everything that a community needs in this one request, even what the guild already has.
Route<json::Value> enable_community(Snowflake guild, const GuildSettings& now, const CommunityBasics&);

}
