#pragma once

#include "discord/model/guild_profile.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<GuildProfile> guild_profile(Snowflake guild);
Route<> leave_guild(Snowflake guild);

Route<json::Value> guild(Snowflake guild);

// What isn't given stays as it is, such as the pause that another moderator began.
struct IncidentActions {
  std::optional<std::string> pause_invites_until{}, pause_dms_until{};  // a timestamp; empty ends the pause
  std::optional<uint32_t> hours{};                                      // how long a new pause lasts
};
Route<> take_incident_actions(Snowflake guild, const IncidentActions&);
Route<> report_raid(Snowflake guild);

}
