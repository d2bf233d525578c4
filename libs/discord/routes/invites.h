#pragma once

#include <cstdint>
#include <vector>

#include "discord/model/active_invite.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> invite(std::string_view code, std::string_view typed);  // typed: the link or code as entered
Route<> accept_invite(std::string_view code, const std::optional<std::string>& session_id);

// `max_age` is in seconds; 0 lifts either limit.
Route<json::Value> create_invite(Snowflake channel, uint32_t max_age, uint32_t max_uses, bool temporary);

Route<json::Value> affinities();  // how likely I am to write to whom

Route<std::vector<ActiveInvite>> guild_invites(Snowflake guild);
Route<std::vector<ActiveInvite>> channel_invites(Snowflake channel);
Route<> revoke_invite(std::string_view code);

}
