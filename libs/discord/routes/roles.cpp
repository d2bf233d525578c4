#include "discord/routes/roles.h"

#include "base/text/characters.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Value fields_of(const RoleEdit& role) {
  return object({{"name", role.name},
                 {"color", role.color},
                 {"hoist", role.hoist},
                 {"mentionable", role.mentionable},
                 {"permissions", std::to_string(role.permissions.bits)}});
}

}

Route<json::Value> role_member_counts(Snowflake guild) {
  return {Get, path("/guilds/{}/roles/member-counts", guild)};
}

RoleEdit edit_of(const Role& role) {
  return {role.id, role.name, role.color, role.permissions, role.hoist, role.mentionable};
}

Route<Role> create_role(Snowflake guild) {
  // Without permissions, the role would get a copy of @everyone's, and keep what is later taken from @everyone.
  return {Post, path("/guilds/{}/roles", guild), object({{"name", "new role"}, {"color", 0}, {"permissions", "0"}})};
}

Route<Role> modify_role(Snowflake guild, const RoleEdit& saved, const RoleEdit& edited, CheckedRights) {
  Changes changes = changed_fields(fields_of(saved), fields_of(edited));
  changes.replace("name", text::trim(edited.name));
  return {Patch, path("/guilds/{}/roles/{}", guild, edited.id), std::move(changes)};
}

Route<> delete_role(Snowflake guild, Snowflake role, CheckedRights) {
  return {Delete, path("/guilds/{}/roles/{}", guild, role)};
}

}
