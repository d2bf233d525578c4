#include "discord/routes/bans.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<std::vector<Ban>> bans(Snowflake guild, std::optional<Snowflake> after) {
  return {Get, path("/guilds/{}/bans?limit={}&after={}", guild, BANS_PER_PAGE, after)};
}

Route<> ban(Snowflake guild, Snowflake user, uint32_t delete_message_seconds, std::string_view reason) {
  return {Put, path("/guilds/{}/bans/{}", guild, user), object({{"delete_message_seconds", delete_message_seconds}}),
          reason};
}

Route<> remove_ban(Snowflake guild, Snowflake user) {
  return {Delete, path("/guilds/{}/bans/{}", guild, user)};
}

}
