#include "store/permissions.h"

#include <algorithm>

#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

constexpr Permissions operator|(Permissions a, Permissions b) {
  return {a.bits | b.bits};
}

struct Change {
  Permissions allow, deny;

  void add(const PermissionOverwrite& overwrite) {
    allow = allow | overwrite.allow;
    deny = deny | overwrite.deny;
  }
  Permissions on(Permissions before) const { return {(before.bits & ~deny.bits) | allow.bits}; }
};

bool has_role(const Member* member, Snowflake role) {
  return member && std::ranges::find(member->roles, role) != member->roles.end();
}

const Member* my_member(const Store& store, Snowflake guild) {
  return store->me ? member(store, guild, store->me->id) : nullptr;
}

Permissions from_roles(const Store& store, const Guild& guild) {
  if (guild.owner_id == store->me->id) return Permissions::all();
  Permissions bits;
  if (const Role* everyone = role(store, guild.id, guild.id)) bits = everyone->permissions;
  if (const Member* me = my_member(store, guild.id))
    for (const Snowflake id : me->roles)
      if (const Role* mine = role(store, guild.id, id)) bits = bits | mine->permissions;
  return bits.has(ADMINISTRATOR) ? Permissions::all() : bits;
}

// Threads have no overwrites of their own.
const Channel* overwritten(const Store& store, const Channel& place) {
  if (!is_thread(place.type)) return &place;
  return place.parent_id ? channel(store, *place.parent_id) : nullptr;
}

int64_t top_role_position(const Store& store, Snowflake guild, const Member* member) {
  int64_t top = 0;
  if (member)
    for (const Snowflake id : member->roles)
      if (const Role* held = role(store, guild, id)) top = std::max<int64_t>(top, held->position);
  return top;
}

// While the channel's bits are unknown the guild's decide.
bool has_any_in(const Store& store, Snowflake id, std::initializer_list<Permission> wanted) {
  if (const auto bits = my_channel_permissions(store, id)) return bits->has_any(wanted);
  const auto guild = guild_of(store, id);
  return guild && guild_permissions(store, *guild).has_any(wanted);
}

}

Permissions guild_permissions(const Store& store, Snowflake id) {
  const Guild* known = guild(store, id);
  if (!known || !store->me) return {};
  auto& kept = guild_index(store, *known).permissions;
  if (!kept) kept = from_roles(store, *known);
  return *kept;
}

std::optional<Permissions> my_guild_permissions(const Store& store, Snowflake id) {
  if (!guild(store, id) || !my_member(store, id)) return {};
  return guild_permissions(store, id);
}

std::optional<Permissions> channel_permissions(const Store& store, const Channel& place, Permissions base) {
  const Channel* source = overwritten(store, place);
  if (!source || !source->guild_id || !guild(store, *source->guild_id)) return {};
  if (base == Permissions::all()) return base;

  const Member* me = my_member(store, *source->guild_id);
  Change everyone, roles, mine;
  for (const PermissionOverwrite& overwrite : source->permission_overwrites) {
    if (overwrite.for_member) {
      if (is_me(store, overwrite.id)) mine.add(overwrite);
    } else if (overwrite.id == source->guild_id) {
      everyone.add(overwrite);
    } else if (has_role(me, overwrite.id)) {
      roles.add(overwrite);
    }
  }
  return mine.on(roles.on(everyone.on(base)));
}

std::optional<Permissions> my_channel_permissions(const Store& store, Snowflake id) {
  auto& kept = Writer::index_of(store).channel_permissions;
  if (const auto* bits = look_up(kept, id)) return *bits;
  const Channel* place = channel(store, id);
  if (!place) return {};
  std::optional<Permissions> bits;
  if (place->guild_id)
    if (const auto base = my_guild_permissions(store, *place->guild_id))
      bits = channel_permissions(store, *place, *base);
  kept.emplace(id, bits);
  return bits;
}

bool allows(const Store& store, Snowflake channel, Permission permission) {
  const auto bits = my_channel_permissions(store, channel);
  return !bits || bits->has(permission);
}

bool can_view_channel(const Store& store, Snowflake id) {
  const Channel* place = channel(store, id);
  return place && overwritten(store, *place) && allows(store, id, VIEW_CHANNEL);
}

bool can_send_messages(const Store& store, Snowflake id) {
  const Channel* place = channel(store, id);
  if (!place || !is_thread(place->type)) return allows(store, id, SEND_MESSAGES);
  const bool is_locked = place->thread_metadata && place->thread_metadata->locked;
  return allows(store, id, SEND_MESSAGES_IN_THREADS) && (!is_locked || allows(store, id, MANAGE_THREADS));
}

bool can_add_reactions(const Store& store, Snowflake id) {
  const Channel* place = channel(store, id);
  if (place) {
    if (place->type == ChannelType::ReadOnlyThread) return false;
    if (place->type == ChannelType::Dm && !place->recipients.empty() && place->recipients[0].system) return false;
    if (is_archived(*place))
      if (place->thread_metadata->locked || !allows(store, id, SEND_MESSAGES_IN_THREADS)) return false;
  }
  return allows(store, id, ADD_REACTIONS);
}

bool can_manage_messages(const Store& store, Snowflake channel) {
  return has_any_in(store, channel, {MANAGE_MESSAGES});
}

bool can_pin_messages(const Store& store, Snowflake channel) {
  return !guild_of(store, channel) || has_any_in(store, channel, {PIN_MESSAGES, MANAGE_MESSAGES});
}

bool is_hidden_from_everyone(const Store&, const Channel& place) {
  return std::ranges::any_of(place.permission_overwrites, [&](const PermissionOverwrite& overwrite) {
    return !overwrite.for_member && overwrite.id == place.guild_id && overwrite.deny.has(VIEW_CHANNEL);
  });
}

int64_t my_top_role_position(const Store& store, Snowflake id) {
  const Guild* known = guild(store, id);
  if (!known || !store->me) return 0;
  if (known->owner_id == store->me->id) return INT64_MAX;
  return top_role_position(store, id, my_member(store, id));
}

bool outranks(const Store& store, Snowflake id, Snowflake user) {
  const Guild* known = guild(store, id);
  if (!known || is_me(store, user) || known->owner_id == user) return false;
  return my_top_role_position(store, id) > top_role_position(store, id, member(store, id, user));
}

}
