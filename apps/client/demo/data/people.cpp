/*
 * Keeps the demo's people and their roles in constant tables and builds user and presence JSON
 * from them by id. A role has one id for each server, so role lookups need the server as well as
 * the user. The other data builders call these functions, which keeps names, roles and server
 * membership the same in messages, profiles and the session's first payload.
 */
#include "demo/data/people.h"

#include <algorithm>

#include "discord/model/activity.h"
#include "discord/model/flags.h"

namespace demo {
namespace {

struct Person {
  Snowflake id;
  std::string_view username, global_name, discriminator;
  std::optional<Snowflake> tag_guild{};
};

constexpr Person PEOPLE[] = {
    {ME, "you", "You", "0001", LOUNGE},          {PEBBLE, "pebble", "Pebble", "0004", LOUNGE},
    {QUILL, "quill", "Quill", "0003"},           {BRISTLE, "bristle", "Bristle the Sea Urchin", "0005", CORNER},
    {BOT, "plindor-bot", "Plindor Bot", "0002"}, {SERVICE, "discord", "Discord", "0000"},
};
// Stands in for ids that aren't in the table. Its own id is never sent, because build_user writes
// the id it was asked for.
constexpr Person SOMEONE{{}, "someone", "Someone", "0"};

// Highest position first. The member list is sent in the order of these rows, so a new role
// belongs where its position puts it.
constexpr MemberRole MEMBER_ROLES[] = {
    {PEBBLE, "Octopus", {17}, {25}, 0xE8590C, 4, "🐙"},
    {QUILL, "Feather", {18}, {26}, 0xFEE75C, 3, "🪶"},
    {BRISTLE, "Spiky", {19}, {27}, 0xEB459E, 2, ""},
    {BOT, "Bots", {40}, {41}, 0x57F287, 1, ""},
};

json::Value server_tag(Snowflake guild) {
  return json::object({{"identity_guild_id", guild},
                       {"identity_enabled", true},
                       {"tag", guild == LOUNGE ? "HIVE" : "LOOM"},
                       {"badge", nullptr}});
}

json::Value name_style() {
  return json::object({{"font_id", 11}, {"effect_id", 2}, {"colors", json::list({0x5865F2, 0xEB459E})}});
}

json::Value activity(ActivityType type, std::string_view name) {
  return json::object({{"type", int(type)}, {"name", name}});
}

// Everybody not named here, unknown users included, gets the custom status.
json::Value activities_of(Snowflake user) {
  if (user == BRISTLE) return json::list();
  if (user == BOT) return json::list({activity(ActivityType::Playing, "with octopuses")});
  if (user == QUILL)
    return json::list(
        {activity(ActivityType::Playing, "Visual Studio Code"), activity(ActivityType::Listening, "Spotify")});
  // For a custom status the visible text is in the state; the name is a fixed label.
  json::Value status = activity(ActivityType::Custom, "Custom Status");
  status.set("state", "rewriting it from scratch");
  status.set("emoji", json::object({{"name", "🐙"}}));
  return json::list({std::move(status)});
}

}

json::Value build_user(Snowflake id) {
  const auto found = std::ranges::find(PEOPLE, id, &Person::id);
  const Person& person = found == std::end(PEOPLE) ? SOMEONE : *found;
  return json::object({{"id", id},
                       {"username", person.username},
                       {"global_name", person.global_name},
                       {"discriminator", person.discriminator},
                       {"avatar", nullptr},
                       {"bot", id == BOT},
                       {"primary_guild", person.tag_guild ? server_tag(*person.tag_guild) : json::Value()},
                       {"system", id == SERVICE},
                       {"display_name_styles", id == ME ? name_style() : json::Value()},
                       {"public_flags", id == BOT ? user_flag::VERIFIED_APP : 0}});
}

json::Value build_presence(Snowflake user) {
  const std::string_view status = user == QUILL ? "idle" : user == BRISTLE ? "dnd" : "online";
  return json::object(
      {{"user", json::object({{"id", user}})}, {"status", status}, {"activities", activities_of(user)}});
}

// The span points into a constant table and stays valid for the whole run.
std::span<const MemberRole> member_roles() {
  return MEMBER_ROLES;
}

// Empty for someone without a role, such as ME. Any server but the lounge gives the corner's role
// ids.
json::Value member_role_ids(Snowflake user, Snowflake guild) {
  json::Value ids = json::list();
  for (const MemberRole& role : MEMBER_ROLES) {
    if (role.member == user) ids.push(role.id_in(guild));
  }
  return ids;
}

// The server follows from the channel's number alone, so a new channel has to be numbered within
// these ranges. Conversations (30 to 34) and threads, which carry message ids, belong to no
// server.
std::optional<Snowflake> guild_of(Snowflake channel) {
  if (channel.value >= 11 && channel.value <= 19) return LOUNGE;
  if (channel.value >= 21 && channel.value <= 24) return CORNER;
  return {};
}

// Makes an id whose built-in time lies that far back; a greater age gives a smaller id.
Snowflake snowflake_ago(std::chrono::milliseconds age) {
  return discord::model::snowflake_at(now_ms() - age.count());
}

}
