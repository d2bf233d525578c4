/*
 * Builds the requests that look up, accept, create, list and revoke invites. An existing invite is
 * addressed by its code alone, while a new one is made in a channel.
 */
#include "discord/routes/invites.h"

#include "discord/routes/building.h"

namespace discord::routes {

// The code picks the invite. What was typed only goes along in the query.
Route<json::Value> invite(std::string_view code, std::string_view typed) {
  return {Get,
          path("/invites/{}?inputValue={}&with_counts=true&with_expiration=true&with_permissions=true", code, typed)};
}

Route<json::Value> accept_invite(std::string_view code, const std::optional<std::string>& session_id) {
  // Without a session the body is an empty object, not one with a null.
  return {Post, path("/invites/{}", code), without_nulls(object({{"session_id", session_id}}))};
}

Route<json::Value> create_invite(Snowflake channel, const NewInvite& invite) {
  // The lowest bit of flags. An ordinary invite sends 0.
  constexpr int GUEST_INVITE = 1 << 0;
  return {Post, path("/channels/{}/invites", channel),
          object({{"max_age", invite.max_age},
                  {"max_uses", invite.max_uses},
                  {"flags", invite.is_guests ? GUEST_INVITE : 0},
                  {"unique", invite.is_unique}})};
}

Route<json::Value> affinities() {
  return {Get, path("/users/@me/affinities/v2/users")};
}

Route<std::vector<ActiveInvite>> guild_invites(Snowflake guild) {
  return {Get, path("/guilds/{}/invites", guild)};
}

Route<std::vector<ActiveInvite>> channel_invites(Snowflake channel) {
  return {Get, path("/channels/{}/invites", channel)};
}

Route<> revoke_invite(std::string_view code) {
  return {Delete, path("/invites/{}", code)};
}

}
