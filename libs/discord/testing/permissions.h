#pragma once

#include <initializer_list>
#include <utility>
#include <vector>

#include "discord/model/permissions.h"
#include "discord/testing/world.h"

// Who may do what. Calculated independently of the client's store, so that each checks the other.
namespace discord::testing {

using model::Permission, model::Permissions;

Permissions permissions_in(const Guild&, Snowflake person);                  // none for a stranger
Permissions permissions_in(const World&, const Channel&, Snowflake person);  // none if it can't be viewed

// A person has the rank of their highest role, and the owner is above all. If two roles have the same position, the
// older one is higher.
using Rank = std::pair<uint64_t, uint64_t>;
Rank rank(const Guild&, Snowflake person);
Rank rank_of(Snowflake id, const json::Value& role);
bool has_role(const Guild&, Snowflake person, Snowflake role);

// A thread has the overwrites of its parent.
std::vector<model::PermissionOverwrite> overwrites_of(const World&, const Channel&);

json::Value permission_bits(std::initializer_list<Permission>);  // as the wire has them: decimal text
json::Value overwrite_record(const json::Value& sent);           // complete, with permissions as decimal text

}
