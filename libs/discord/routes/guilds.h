#pragma once

#include "discord/model/guild_profile.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<GuildProfile> guild_profile(Snowflake guild);
Route<> leave_guild(Snowflake guild);

Route<json::Value> guild(Snowflake guild);

struct IncidentActions {
  bool pause_invites = false, pause_dms = false;
  uint32_t hours = 0;
};
Route<> take_incident_actions(Snowflake guild, const IncidentActions&, std::string_view until_timestamp);
Route<> report_raid(Snowflake guild);

}
