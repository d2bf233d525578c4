#pragma once

#include "discord/model/guild_profile.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<GuildProfile> guild_profile(Snowflake guild);
Route<json::Value> create_guild(const json::Value& guild);
Route<> leave_guild(Snowflake guild);

}
