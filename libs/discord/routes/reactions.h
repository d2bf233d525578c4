#pragma once

#include <cstdint>
#include <vector>

#include "discord/model/emoji.h"
#include "discord/model/user.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<std::vector<User>> who_reacted(Snowflake channel, Snowflake message, const ReactionEmoji& emoji, uint32_t limit);
Route<> set_own_reaction(Snowflake channel, Snowflake message, const ReactionEmoji& emoji, bool reacts);

}
