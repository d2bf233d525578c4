/*
 * Builders of the JSON for profiles, servers' cards and member lists.
 */
#pragma once

#include "demo/data/people.h"

namespace demo {

json::Value build_profile(Snowflake user, std::optional<Snowflake> guild);
json::Value build_guild_profile(Snowflake guild);
json::Value build_member_list(Snowflake guild);

}
