#include <algorithm>

#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr int AUDIT_GUILD_UPDATE = 1;

struct Picture {
  std::string_view field, folder;
};
constexpr Picture PICTURES[] = {{"icon", "icons/"},
                                {"banner", "banners/"},
                                {"splash", "splashes/"},
                                {"discovery_splash", "discovery-splashes/"},
                                {"home_header", "home-headers/"}};

Value checked(World& world, Snowflake guild, Value record) {
  require_text(record, "name", 2, 100);
  for (const auto& [field, folder] : PICTURES)
    keep_picture(world, record, field, std::string(folder) + to_string(guild));
  record.set("id", guild);
  return record;
}

// The ids in a template are placeholders, valid in this request only.
void add_template(Call& call, Guild& guild) {
  const auto roles = call.body["roles"].items();
  for (const Value& role : roles) {
    const Value fields = only(role, {"name", "permissions", "color", "hoist", "mentionable"});
    if (&role == &roles.front())
      change_role(call.world, guild, guild.id, only(role, {"permissions"}));
    else
      add_role(call.world, guild, fields);
  }
  std::map<std::string, Value> ids;
  for (const Value& channel : call.body["channels"].items()) {
    Value fields = only(channel, {"name", "type", "topic"});
    fields.set("parent_id", channel["parent_id"].is_null() ? Value() : ids[to_text(channel["parent_id"])]);
    const Snowflake id = add_channel(call.world, guild, fields).id;
    if (!channel["id"].is_null()) ids[to_text(channel["id"])] = id;
  }
  guild.record.set("system_channel_id", ids[to_text(call.body["system_channel_id"])]);
  if (call.body["channels"].items().empty())
    guild.record.set("system_channel_id", add_channel(call.world, guild, object({{"name", "general"}})).id);
}

Answer create(Call& call) {
  Guild& guild = add_guild(call.world, checked(call.world, new_id(), only(call.body, {"name", "icon"})));
  guild.record.set("owner_id", call.me->id);
  add_template(call, guild);
  add_member(call.world, guild, call.me->id);
  return ok(guild_record(guild), 201);
}

Answer get(Call& call) {
  const Guild& guild = call.guild();
  const auto is_online = [&](const auto& member) { return !call.world.people.at(member.first).presence.is_null(); };
  Value record = guild_record(guild);
  if (call.query("with_counts") == "true") {
    record.set("approximate_member_count", guild.members.size());
    record.set("approximate_presence_count", std::ranges::count_if(guild.members, is_online));
  }
  return ok(record);
}

bool is_mine(const Call& call, const Guild& guild) {
  return id_of(guild.record["owner_id"]) == call.me->id;
}

// The id 1 asks for a new channel.
void create_community_channels(Call& call, Guild& guild) {
  const auto create = [&](const char* field, const char* name, const Value& entries) {
    if (call.body[field].text() != "1") return;
    const Value fields = object({{"name", name}, {"permission_overwrites", entries}});
    call.body.set(field, add_channel(call.world, guild, fields).id);
  };
  create("rules_channel_id", "rules", json::list());
  const Value nobody = object({{"id", guild.id}, {"type", 0}, {"deny", permission_bits({model::VIEW_CHANNEL})}});
  create("public_updates_channel_id", "moderator-only", json::list({nobody}));
}

Answer change(Call& call) {
  Guild& guild = call.guild(model::MANAGE_GUILD);
  require(!call.body.has("owner_id") || is_mine(call, guild));
  create_community_channels(call, guild);
  const Value before = std::exchange(guild.record, checked(call.world, guild.id, merged(guild.record, call.body)));
  audit(call, guild, {AUDIT_GUILD_UPDATE, guild.id, before, guild.record});
  tell_guild_changed(call.world, guild);
  return ok(guild_record(guild));
}

Answer take_incident_actions(Call& call) {
  Guild& guild = call.guild(model::MANAGE_GUILD);
  guild.record.set("incidents_data", only(call.body, {"invites_disabled_until", "dms_disabled_until"}));
  tell_guild_changed(call.world, guild);
  return ok(guild.record["incidents_data"]);
}

Answer remove(Call& call) {
  Guild& guild = call.guild();
  require(is_mine(call, guild));
  remove_guild(call.world, guild);
  return done();
}

Answer leave(Call& call) {
  Guild& guild = call.guild();
  if (is_mine(call, guild)) return error(400, "Invalid Guild", 50055);
  remove_member(call.world, guild, call.me->id);
  return done();
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/guilds", create},
    {"GET", "/guilds/:", get},
    {"PATCH", "/guilds/:", change},
    {"PUT", "/guilds/:/incident-actions", take_incident_actions},
    {"DELETE", "/guilds/:", remove},
    {"POST", "/guilds/:/delete", remove},
    {"DELETE", "/users/@me/guilds/:", leave},
};
// clang-format on

}

extern const Subject GUILDS{.routes = ROUTES};

}
