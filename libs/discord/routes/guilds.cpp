/*
 * Builds requests about a server as a whole: reading it, leaving it, pausing invites or direct
 * messages, and reporting a raid.
 */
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

Route<> take_incident_actions(Snowflake guild, const IncidentActions& actions) {
  // Runs later, on the newest record of the guild, so it holds its own copy of the actions. All
  // three fields are sent: with only the invite pause given, the other two are taken from that
  // record.
  const auto body_on = [actions](const Value& newest) {
    Value body = object({});
    const auto set = [&](const char* field, const Value& changed) {
      body.set(field, changed.is_null() ? newest["incidents_data"][field] : changed);
    };
    set("invites_disabled_until", actions.pause_invites_until);
    set("dms_disabled_until", actions.pause_dms_until);
    set("lockdown_duration_hours", actions.hours);
    // Empty text, which ends a pause, is sent as null.
    for (const char* field : {"invites_disabled_until", "dms_disabled_until"})
      if (body[field].text().empty()) body.set(field, nullptr);
    return body;
  };
  return {Put, path("/guilds/{}/incident-actions", guild), Rebase{path("/guilds/{}", guild).text, body_on}};
}

Route<> report_raid(Snowflake guild) {
  return {Post, path("/guilds/{}/auto-moderation/report-raid", guild)};
}

}
