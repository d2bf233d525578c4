#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::Value;

constexpr std::string_view KEPT = "notifications ";  // followed by the guild's id

// The record is kept as it is sent, its channels by their ids. The gateway sends the channels as a list.
Value as_told(const std::string& guild, const Value& kept) {
  Value listed = json::list();
  for (const auto& [channel, fields] : kept["channel_overrides"].members()) listed.push(fields);
  return merged(kept,
                json::object({{"guild_id", guild == "@me" ? Value() : Value(guild)}, {"channel_overrides", listed}}));
}

void change_one(Call& call, const std::string& guild, const Value& changes) {
  Value& kept = call.me->documents.try_emplace(std::string(KEPT) + guild, json::object({})).first->second;
  Value overrides = kept["channel_overrides"];
  for (const auto& [channel, fields] : changes["channel_overrides"].members())
    overrides.set(channel, merged(merged(json::object({{"channel_id", channel}}), overrides[channel]), fields));
  kept = merged(kept, changes);
  kept.set("channel_overrides", overrides);
  call.world.tell(call.me->id, "USER_GUILD_SETTINGS_UPDATE", as_told(guild, kept));
}

void add_to_ready(World&, const Person& me, Value& ready) {
  Value entries = json::list();
  for (const auto& [name, kept] : me.documents)
    if (name.starts_with(KEPT)) entries.push(as_told(name.substr(KEPT.size()), kept));
  ready.set("user_guild_settings", json::object({{"entries", std::move(entries)}}));
}

Answer change_servers(Call& call) {
  for (const auto& [guild, changes] : call.body["guilds"].members()) change_one(call, guild, changes);
  return done();
}

Answer change_conversations(Call& call) {
  change_one(call, "@me", call.body);
  return done();
}

// clang-format off
constexpr Route ROUTES[] = {
    {"PATCH", "/users/@me/guilds/settings", change_servers},
    {"PATCH", "/users/@me/guilds/@me/settings", change_conversations},
};
// clang-format on

}

extern const Subject NOTIFICATION_SETTINGS{.routes = ROUTES, .add_to_ready = add_to_ready};

}
