#include "discord/routes/guilds.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<GuildProfile> guild_profile(Snowflake guild) {
  return {Get, path("/guilds/{}/profile", guild)};
}

Route<json::Value> create_guild(const json::Value& guild) {
  return {Post, path("/guilds"), guild};
}

Route<> leave_guild(Snowflake guild) {
  return {Delete, path("/users/@me/guilds/{}", guild), object({{"lurking", false}})};
}

}
