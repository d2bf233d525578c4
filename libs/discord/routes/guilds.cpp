#include "discord/routes/guilds.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<GuildProfile> guild_profile(Snowflake guild) {
  return {Get, path("/guilds/{}/profile", guild)};
}

Route<> leave_guild(Snowflake guild) {
  return {Delete, path("/users/@me/guilds/{}", guild), object({{"lurking", false}})};
}

Route<json::Value> guild(Snowflake guild) {
  return {Get, path("/guilds/{}", guild)};
}

Route<> take_incident_actions(Snowflake guild, const IncidentActions& actions, std::string_view until) {
  const auto end_of = [&](bool paused) { return paused ? Value(until) : Value(); };
  return {Put, path("/guilds/{}/incident-actions", guild),
          object({{"invites_disabled_until", end_of(actions.pause_invites)},
                  {"dms_disabled_until", end_of(actions.pause_dms)},
                  {"lockdown_duration_hours",
                   actions.pause_invites || actions.pause_dms ? Value(actions.hours) : Value()}})};
}

Route<> report_raid(Snowflake guild) {
  return {Post, path("/guilds/{}/auto-moderation/report-raid", guild)};
}

}
