#pragma once

#include <cstdint>
#include <vector>

#include "discord/model/active_invite.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> invite(std::string_view code, std::string_view typed);  // typed: the link or code as entered
Route<json::Value> accept_invite(std::string_view code, const std::optional<std::string>& session_id);

struct NewInvite {
  uint32_t max_age = 0;    // seconds; 0: for good
  uint32_t max_uses = 0;   // 0: no limit
  bool is_guests = false;  // lets people into that voice channel only, until they leave it
  bool is_unique = false;  // false: the answer may be an earlier invite with the same settings
};
Route<json::Value> create_invite(Snowflake channel, const NewInvite&);

Route<json::Value> affinities();  // how likely I am to write to each person

Route<std::vector<ActiveInvite>> guild_invites(Snowflake guild);
Route<std::vector<ActiveInvite>> channel_invites(Snowflake channel);
Route<> revoke_invite(std::string_view code);

}
