#include "discord/routes/members.h"

#include "base/text/characters.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Path member_path(Snowflake guild, Snowflake user) {
  return path("/guilds/{}/members/{}", guild, user);
}

// Somebody who was kicked may come back at once. Repeating the kick when the network returns would throw them out
// again.
Route<> for_now(Route<> route) {
  route.is_for_now = true;
  return route;
}

Value selection(std::string_view text) {
  constexpr size_t SHORTEST_ID = 15;
  if (text.empty()) return object({});
  const bool is_id = text.size() >= SHORTEST_ID && text.find_first_not_of("0123456789") == text.npos;
  return object({{is_id ? "user_id" : "usernames", object({{"or_query", list({text})}})}});
}

}

Route<json::Value> member(Snowflake guild, Snowflake user) {
  return {Get, member_path(guild, user)};
}

Route<json::Value> set_nickname(Snowflake guild, std::optional<Snowflake> user, std::string_view nick) {
  return {Patch, path("/guilds/{}/members/{}", guild, user_or_me(user)), one_field("nick", null_if_empty(nick))};
}

Route<json::Value> time_out(Snowflake guild, Snowflake user, std::string_view until_timestamp,
                            std::string_view reason) {
  return {Patch, member_path(guild, user), one_field("communication_disabled_until", until_timestamp), reason};
}

Route<json::Value> end_timeout(Snowflake guild, Snowflake user) {
  return {Patch, member_path(guild, user), one_field("communication_disabled_until", nullptr)};
}

Route<> kick(Snowflake guild, Snowflake user, std::string_view reason) {
  return for_now({Delete, member_path(guild, user), {}, reason});
}

Route<> set_member_role(Snowflake guild, Snowflake user, Snowflake role, bool has, CheckedRights) {
  return {has ? Put : Delete, path("/guilds/{}/members/{}/roles/{}", guild, user, role)};
}

Route<> set_server_mute(Snowflake guild, Snowflake user, bool muted) {
  return {Patch, member_path(guild, user), one_field("mute", muted)};
}

Route<> set_server_deafen(Snowflake guild, Snowflake user, bool deafened) {
  return {Patch, member_path(guild, user), one_field("deaf", deafened)};
}

Route<> disconnect_from_voice(Snowflake guild, Snowflake user) {
  return for_now({Patch, member_path(guild, user), one_field("channel_id", nullptr)});
}

Route<json::Value> search_members(Snowflake guild, const MemberSearch& search) {
  Value body = object({{"limit", search.limit},
                       {"sort", search.sort},
                       {"or_query", object({})},
                       {"and_query", selection(text::trim(search.text))}});
  if (const auto& last = search.last_shown; last && search.sort <= MemberSearch::OLDEST_FIRST)
    body.set(search.sort == MemberSearch::OLDEST_FIRST ? "after" : "before",
             object({{"guild_joined_at", last->joined_ms}, {"user_id", last->user}}));
  return {Post, path("/guilds/{}/members-search", guild), std::move(body)};
}

Route<> change_server_profile(Snowflake guild, const ServerProfileChanges& changes) {
  Value body = without_nulls(object({{"pronouns", changes.pronouns}, {"bio", changes.bio}}));
  if (changes.nick) body.set("nick", null_if_empty(*changes.nick));
  return {Patch, path("/guilds/{}/members/@me", guild), fields_together(std::move(body))};
}

}
