#include "store/permissions_change.h"

#include <algorithm>

#include "store/guilds.h"
#include "store/members.h"
#include "store/permissions.h"
#include "store/users.h"

namespace store {
namespace {

using Overwrites = std::span<const PermissionOverwrite>;

Permissions lost_between(Permissions before, Permissions after, uint64_t of = Permissions::all().bits) {
  return {before.bits & ~after.bits & of};
}

// Who gains or loses sight of a channel. If everyone does, roles and members aren't listed as well.
class Audience {
 public:
  Audience(const Guild& guild, const Channel& channel, Overwrites now, RightsChange& change)
      : guild_(guild), channel_(channel), now_(now), change_(change) {}

  void compare(Snowflake named, const Person& person) {
    const Permissions in_guild = permissions_of(guild_, person);
    const auto sees = [&](Overwrites overwrites) {
      return permissions_in(channel_, overwrites, person, in_guild).has(VIEW_CHANNEL);
    };
    const bool sees_now = sees(now_);
    if (sees(channel_.permission_overwrites) == sees_now) return;
    auto& list = sees_now ? change_.shown_to : change_.hidden_from;
    if (list.empty() || list.front() != guild_.id) list.push_back(named);
  }

 private:
  const Guild& guild_;
  const Channel& channel_;
  Overwrites now_;
  RightsChange& change_;
};

}

RightsChange change_of_overwrites(const Store& store, const Channel& channel, Overwrites now,
                                  std::optional<Snowflake> named) {
  const Guild* known = channel.guild_id ? guild(store, *channel.guild_id) : nullptr;
  if (!known) return {};
  RightsChange change{.channel = channel.id};

  // While I see a channel and manage its permissions, I can take back all others.
  constexpr uint64_t KEYS = 1ull << VIEW_CHANNEL | 1ull << MANAGE_ROLES;
  const Person me = myself(store, known->id);
  const auto mine = [&](Overwrites overwrites) {
    return permissions_in(channel, overwrites, me, permissions_of(*known, me));
  };
  change.lost = lost_between(mine(channel.permission_overwrites), mine(now), KEYS);

  if (named) return change;

  Audience audience(*known, channel, now, change);
  audience.compare(known->id, {});
  for (const Role& role : known->roles)
    if (role.id != known->id) audience.compare(role.id, {.roles = {&role.id, 1}});
  std::vector<Snowflake> members;
  for (const Overwrites overwrites : {Overwrites(channel.permission_overwrites), now})
    for (const PermissionOverwrite& overwrite : overwrites)
      if (overwrite.for_member && overwrite.id != me.user && std::ranges::count(members, overwrite.id) == 0)
        members.push_back(overwrite.id);
  for (const Snowflake id : members) {
    const Member* known_member = member(store, known->id, id);
    audience.compare(id, {id, known_member ? std::span<const Snowflake>(known_member->roles) : std::span<Snowflake>()});
  }
  return change;
}

// Nobody can give a permission that they don't have, so I can't take back what I remove from myself.
RightsChange change_of_role(const Store& store, Snowflake id, Snowflake changed, Permissions now) {
  const Guild* known = guild(store, id);
  if (!known) return {};
  const Person me = myself(store, id);
  Guild after{.id = id, .owner_id = known->owner_id, .roles = known->roles};
  for (Role& role : after.roles)
    if (role.id == changed) role.permissions = now;
  return {.lost = lost_between(permissions_of(*known, me), permissions_of(after, me))};
}

// If I can still manage roles without it, I can give the role back to myself.
RightsChange change_of_member_role(const Store& store, Snowflake id, Snowflake user, Snowflake role, bool has) {
  if (has || !is_me(store, user)) return {};
  RightsChange change = change_of_role(store, id, role, {});
  if (!change.lost.has(MANAGE_ROLES)) change.lost = {};
  return change;
}

}
