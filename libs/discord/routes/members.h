#pragma once

#include <cstdint>

#include "discord/routes/checked_rights.h"
#include "discord/routes/route.h"

namespace discord::routes {

// The members of a server. Answers of type json::Value contain the member as it is now, for the store.
Route<json::Value> member(Snowflake guild, Snowflake user);
Route<json::Value> set_nickname(Snowflake guild, std::optional<Snowflake> user, std::string_view nick);  // none: my own
Route<json::Value> time_out(Snowflake guild, Snowflake user, std::string_view until_timestamp, std::string_view reason);
Route<json::Value> end_timeout(Snowflake guild, Snowflake user);
Route<> kick(Snowflake guild, Snowflake user, std::string_view reason);
Route<> set_member_role(Snowflake guild, Snowflake user, Snowflake role, bool has, CheckedRights);
Route<> set_server_mute(Snowflake guild, Snowflake user, bool muted);
Route<> set_server_deafen(Snowflake guild, Snowflake user, bool deafened);
Route<> disconnect_from_voice(Snowflake guild, Snowflake user);

struct MemberSearch {
  static constexpr uint32_t NEWEST_FIRST = 1, OLDEST_FIRST = 2;  // only these can go on after a row
  struct Row {
    Snowflake user;
    int64_t joined_ms = 0;
  };
  std::string_view text;  // a name, or a user's id
  uint32_t sort = NEWEST_FIRST;
  uint32_t limit = 0;
  std::optional<Row> last_shown;  // the answer begins after it
};

Route<json::Value> search_members(Snowflake guild, const MemberSearch& search);

// Only what is given is sent.
struct ServerProfileChanges {
  std::optional<std::string> nick, pronouns, bio;
};
Route<> change_server_profile(Snowflake guild, const ServerProfileChanges&);

}
