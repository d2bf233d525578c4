#include <algorithm>

#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using model::MANAGE_ROLES;

enum { AUDIT_MEMBER_ROLES = 25, AUDIT_CREATE = 30, AUDIT_UPDATE, AUDIT_DELETE };

// Only roles below one's own can be managed.
const Value& managed_role(const Call& call, const Guild& guild, Snowflake id) {
  const auto role = guild.roles.find(id);
  if (role == guild.roles.end()) refuse(404, "Unknown Role", 10011);
  require(id == guild.id || rank_of(id, role->second) < rank(guild, call.me->id));
  return role->second;
}

Value fields_in_body(Call& call, Snowflake role) {
  Value fields =
      only(call.body, {"name", "permissions", "color", "colors", "hoist", "mentionable", "icon", "unicode_emoji"});
  require_text(fields, "name", 0, 100);
  keep_picture(call.world, fields, "icon", "role-icons/" + to_string(role));
  fields.set("id", role);
  return fields;
}

Answer list(Call& call) {
  return ok(role_records(call.guild()));
}

Answer get(Call& call) {
  const Guild& guild = call.guild();
  const auto role = guild.roles.find(call.id(1));
  return role == guild.roles.end() ? error(404, "Unknown Role", 10011) : ok(role->second);
}

Answer count_members(Call& call) {
  const Guild& guild = call.guild();
  Value counts = object({});
  for (const auto& [id, role] : guild.roles) {
    const auto has_it = [&](const auto& member) { return has_role(guild, member.first, id); };
    if (id != guild.id) counts.set(to_string(id), std::ranges::count_if(guild.members, has_it));
  }
  return ok(counts);
}

Answer create(Call& call) {
  Guild& guild = call.guild(MANAGE_ROLES);
  Value fields = fields_in_body(call, new_id());
  if (!fields.has("permissions")) fields.set("permissions", guild.roles.at(guild.id)["permissions"]);
  const Snowflake id = add_role(call.world, guild, fields);
  audit(call, guild, {.action = AUDIT_CREATE, .target = id, .after = guild.roles.at(id)});
  return ok(guild.roles.at(id));
}

Answer reorder(Call& call) {
  Guild& guild = call.guild(MANAGE_ROLES);
  std::map<Snowflake, uint64_t> moves;
  for (const Value& move : call.body.items()) {
    const Snowflake id = id_of(move["id"]);
    const auto position = move["position"].integer();
    if (!position || (guild.roles.contains(id) && guild.roles.at(id)["position"].integer() == position)) continue;
    managed_role(call, guild, id);
    moves[id] = *position;
  }
  for (const auto& [id, position] : moves) change_role(call.world, guild, id, object({{"position", position}}));
  return ok(role_records(guild));
}

Answer change(Call& call) {
  Guild& guild = call.guild(MANAGE_ROLES);
  const Snowflake id = call.id(1);
  const Value before = managed_role(call, guild, id);
  change_role(call.world, guild, id, fields_in_body(call, id));
  audit(call, guild, {AUDIT_UPDATE, id, before, guild.roles.at(id)});
  return ok(guild.roles.at(id));
}

Value without(const Value& roles, Snowflake role) {
  Value rest = json::list();
  for (const Value& id : roles.items())
    if (id_of(id) != role) rest.push(id);
  return rest;
}

Answer remove(Call& call) {
  Guild& guild = call.guild(MANAGE_ROLES);
  const Snowflake id = call.id(1);
  if (id == guild.id) return error(400, "Invalid Role", 50028);
  audit(call, guild, {.action = AUDIT_DELETE, .target = id, .before = managed_role(call, guild, id)});
  guild.roles.erase(id);
  for (auto& [person, member] : guild.members) member.set("roles", without(member["roles"], id));
  call.world.tell_guild(guild, "GUILD_ROLE_DELETE", object({{"guild_id", guild.id}, {"role_id", id}}));
  return done();
}

// PUT gives, DELETE takes.
Answer assign(Call& call) {
  Guild& guild = call.guild(MANAGE_ROLES);
  const Snowflake person = call.person(1).id, id = call.id(2);
  const Value named = json::list({only(managed_role(call, guild, id), {"id", "name"})});
  if (!guild.members.contains(person)) return error(404, "Unknown Member", 10007);
  const bool gives = call.request.method == "PUT";
  Value roles = without(guild.members.at(person)["roles"], id);
  if (gives) roles.push(id);
  change_member(call.world, guild, person, object({{"roles", roles}}));
  audit(call, guild,
        {.action = AUDIT_MEMBER_ROLES, .target = person, .after = object({{gives ? "$add" : "$remove", named}})});
  return done();
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/roles", list},
    {"POST", "/guilds/:/roles", create},
    {"PATCH", "/guilds/:/roles", reorder},
    {"GET", "/guilds/:/roles/member-counts", count_members},
    {"GET", "/guilds/:/roles/:", get},
    {"PATCH", "/guilds/:/roles/:", change},
    {"DELETE", "/guilds/:/roles/:", remove},
    {"PUT", "/guilds/:/members/:/roles/:", assign},
    {"DELETE", "/guilds/:/members/:/roles/:", assign},
};
// clang-format on

}

extern const Subject ROLES{.routes = ROUTES};

}
