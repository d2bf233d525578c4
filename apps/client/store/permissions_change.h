#pragma once

#include <optional>
#include <span>
#include <vector>

#include "store/store.h"

// What a change of rights would do, calculated before it is made.
namespace store {

struct RightsChange {
  std::optional<Snowflake> channel;              // none: it concerns the whole guild
  Permissions lost;                              // mine that I couldn't take back by myself
  std::vector<Snowflake> shown_to, hidden_from;  // roles and members; the guild's id: everyone
  bool operator==(const RightsChange&) const = default;
};

// With these overwrites in place of the channel's own. `named`: only the overwrite of that role or member differs. The
// user then knows who will see the channel, so the lists stay empty.
RightsChange change_of_overwrites(const Store&, const Channel&, std::span<const PermissionOverwrite>,
                                  std::optional<Snowflake> named = {});

// With these permissions in place of the role's own. No permissions: the same as deleting the role.
RightsChange change_of_role(const Store&, Snowflake guild, Snowflake role, Permissions);

// With one role more or less for that member.
RightsChange change_of_member_role(const Store&, Snowflake guild, Snowflake user, Snowflake role, bool has);

}
