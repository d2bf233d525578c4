#pragma once

#include <vector>

#include "discord/model/role.h"
#include "discord/routes/checked_rights.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> role_member_counts(Snowflake guild);  // by the role's id

// What can be changed of a role.
struct RoleEdit {
  Snowflake id;
  std::string name;
  uint32_t color = 0;
  Permissions permissions;
  bool hoist = false, mentionable = false;
  bool operator==(const RoleEdit&) const = default;
};
RoleEdit edit_of(const Role&);

Route<Role> create_role(Snowflake guild);
Route<Role> modify_role(Snowflake guild, const RoleEdit& saved, const RoleEdit& edited, CheckedRights);
Route<> delete_role(Snowflake guild, Snowflake role, CheckedRights);

}
