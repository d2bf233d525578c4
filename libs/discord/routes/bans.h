#pragma once

#include <cstdint>
#include <vector>

#include "discord/model/ban.h"
#include "discord/routes/route.h"

namespace discord::routes {

inline constexpr uint32_t BANS_PER_PAGE = 1000;

// Sorted by user id. A page begins after the user `after`.
Route<std::vector<Ban>> bans(Snowflake guild, std::optional<Snowflake> after = {});

Route<> ban(Snowflake guild, Snowflake user, uint32_t delete_message_seconds, std::string_view reason);
Route<> remove_ban(Snowflake guild, Snowflake user);

}
