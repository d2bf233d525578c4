#pragma once

#include "discord/testing/world.h"

namespace discord::testing {

// GUILD_MEMBER_LIST_UPDATE for those who may view a guild's channel, with a SYNC for each range [first, last].
json::Value member_list(const World&, const Channel&, const json::Value& ranges);

// GUILD_MEMBERS_CHUNK for a request of op 8: by "user_ids" or, without them, by "query" and "limit".
json::Value member_chunk(const World&, const Guild&, const json::Value& request);

}
