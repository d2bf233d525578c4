#include "store/permissions.h"

#include <algorithm>

#include "discord/api/fingerprint.h"
#include "discord/api/server.h"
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

const Member* my_member(const Store& store, Snowflake guild) {
  return store->me ? member(store, guild, store->me->id) : nullptr;
}

// Kept until something changes. Timeouts are applied later, since they end without any change.
Permissions without_timeout(const Store& store, const Guild& guild) {
  auto& kept = guild_index(store, guild).permissions;
  if (!kept) kept = permissions_of(guild, myself(store, guild.id));
  return *kept;
}

std::optional<Permissions> without_timeout(const Store& store, Snowflake id) {
  auto& kept = Writer::index_of(store).channel_permissions;
  if (const auto* bits = look_up(kept, id)) return *bits;
  const Channel* place = channel(store, id);
  if (!place) return {};
  std::optional<Permissions> bits;
  if (const Guild* known = place->guild_id ? guild(store, *place->guild_id) : nullptr;
      known && my_member(store, known->id))
    bits = channel_permissions(store, id, without_timeout(store, *known));
  kept.emplace(id, bits);
  return bits;
}

bool is_timed_out(const Store& store, Snowflake guild, Permissions mine) {
  return mine != Permissions::all() && store->me && is_timed_out(store, guild, store->me->id);
}

bool is_pending(const Store& store, Snowflake guild, Permissions mine) {
  const Member* me = my_member(store, guild);
  return mine != Permissions::all() && me && me->is_pending;
}

Permissions with_timeout(const Store& store, Snowflake guild, Permissions mine) {
  constexpr uint64_t LOOKING_ON = 1ull << VIEW_CHANNEL | 1ull << READ_MESSAGE_HISTORY;
  const bool may_act = !is_timed_out(store, guild, mine) && !is_pending(store, guild, mine);
  return may_act ? mine : Permissions{mine.bits & LOOKING_ON};
}

// Of two roles at the same position the older ranks higher.
using Rank = std::pair<int64_t, uint64_t>;

Rank rank_of(const Role& role) {
  return {role.position, ~role.id.value};
}

Rank top_rank(const Store& store, Snowflake guild, const Member* member) {
  Rank top;
  if (member)
    for (const Snowflake id : member->roles)
      if (const Role* held = role(store, guild, id)) top = std::max(top, rank_of(*held));
  return top;
}

Rank my_rank(const Store& store, const Guild& guild) {
  return store->me && guild.owner_id == store->me->id ? Rank{INT64_MAX, 0}
                                                      : top_rank(store, guild.id, my_member(store, guild.id));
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
  return known && store->me ? with_timeout(store, id, without_timeout(store, *known)) : Permissions{};
}

std::optional<Permissions> my_guild_permissions(const Store& store, Snowflake id) {
  if (!guild(store, id) || !my_member(store, id)) return {};
  return guild_permissions(store, id);
}

std::optional<Permissions> channel_permissions(const Store& store, Snowflake id, Permissions base) {
  const Channel* source = main_channel(store, id);
  if (!source || !source->guild_id || !guild(store, *source->guild_id)) return {};
  return permissions_in(*source, source->permission_overwrites, myself(store, *source->guild_id), base);
}

std::optional<Permissions> my_channel_permissions(const Store& store, Snowflake id) {
  const auto bits = without_timeout(store, id);
  return bits ? with_timeout(store, *channel(store, id)->guild_id, *bits) : bits;
}

bool allows(const Store& store, Snowflake channel, Permission permission) {
  const auto bits = my_channel_permissions(store, channel);
  return !bits || bits->has(permission);
}

bool is_granted(const Store& store, Snowflake channel, Permission permission) {
  const auto bits = my_channel_permissions(store, channel);
  return bits && bits->has(permission);
}

bool can_create_channels(const Store& store, Snowflake guild, std::optional<Snowflake> category) {
  return category ? is_granted(store, *category, MANAGE_CHANNELS)
                  : guild_permissions(store, guild).has(MANAGE_CHANNELS);
}

bool can_create(const Store& store, Snowflake guild, Permission right) {
  const bool is_known =
      !discord::server::is_service_itself(discord::server::base_url()) || discord::fingerprint::has_build_number();
  const Permission managing = right == CREATE_EVENTS ? MANAGE_EVENTS : MANAGE_GUILD_EXPRESSIONS;
  return guild_permissions(store, guild).has(is_known ? right : managing);
}

std::optional<int64_t> my_timeout_end(const Store& store, Snowflake id) {
  const auto guild = guild_of(store, id);
  const auto mine = without_timeout(store, id);
  if (!guild || !mine || !is_timed_out(store, *guild, *mine)) return {};
  return my_member(store, *guild)->timed_out_until;
}

bool must_accept_rules(const Store& store, Snowflake id) {
  const auto guild = guild_of(store, id);
  const auto mine = without_timeout(store, id);
  return guild && mine && is_pending(store, *guild, *mine);
}

// Called for each row in each frame. Timeouts are left out, since they hide no channel.
bool can_view_channel(const Store& store, Snowflake id) {
  if (!main_channel(store, id)) return false;
  const auto bits = without_timeout(store, id);
  return !bits || bits->has(VIEW_CHANNEL);
}

bool can_send_messages(const Store& store, Snowflake id) {
  const Channel* place = channel(store, id);
  if (!place || !is_thread(place->type)) return allows(store, id, SEND_MESSAGES);
  const bool is_locked = place->thread_metadata && place->thread_metadata->locked;
  return allows(store, id, SEND_MESSAGES_IN_THREADS) && (!is_locked || allows(store, id, MANAGE_THREADS));
}

bool is_shut(const Store& store, Snowflake id) {
  const Channel* place = channel(store, id);
  return place && is_archived(*place) && !can_send_messages(store, id);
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

uint32_t slow_mode(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  if (!known || known->rate_limit_per_user == 0) return 0;
  return has_any_in(store, id, {MANAGE_CHANNELS, MANAGE_MESSAGES}) ? 0 : known->rate_limit_per_user;
}

bool can_pin_messages(const Store& store, Snowflake channel) {
  return !guild_of(store, channel) || has_any_in(store, channel, {PIN_MESSAGES, MANAGE_MESSAGES});
}

bool is_hidden_from_everyone(const Store&, const Channel& place) {
  return std::ranges::any_of(place.permission_overwrites, [&](const PermissionOverwrite& overwrite) {
    return !overwrite.for_member && overwrite.id == place.guild_id && overwrite.deny.has(VIEW_CHANNEL);
  });
}

bool outranks(const Store& store, Snowflake id, Snowflake user) {
  const Guild* known = guild(store, id);
  if (!known || is_me(store, user) || known->owner_id == user) return false;
  return my_rank(store, *known) > top_rank(store, id, member(store, id, user));
}

bool outranks_role(const Store& store, Snowflake id, const Role& role) {
  const Guild* known = guild(store, id);
  return known && my_rank(store, *known) > rank_of(role);
}

Person myself(const Store& store, Snowflake guild) {
  Person me{store->me ? store->me->id : Snowflake{}, {}};
  if (const Member* known = my_member(store, guild)) me.roles = known->roles;
  return me;
}

Permissions permissions_of(const Guild& guild, const Person& person) {
  if (guild.owner_id == person.user) return Permissions::all();
  Permissions bits;
  for (const Role& role : guild.roles)
    if (role.id == guild.id || std::ranges::count(person.roles, role.id) > 0) bits = bits | role.permissions;
  return bits.has(ADMINISTRATOR) ? Permissions::all() : bits;
}

Permissions permissions_in(const Channel& place, std::span<const PermissionOverwrite> overwrites, const Person& person,
                           Permissions in_guild) {
  if (in_guild == Permissions::all()) return in_guild;
  Change everyone, roles, own;
  for (const PermissionOverwrite& overwrite : overwrites) {
    if (overwrite.for_member) {
      if (overwrite.id == person.user) own.add(overwrite);
    } else if (overwrite.id == place.guild_id) {
      everyone.add(overwrite);
    } else if (std::ranges::count(person.roles, overwrite.id) > 0) {
      roles.add(overwrite);
    }
  }
  Permissions bits = own.on(roles.on(everyone.on(in_guild)));
  if (!bits.has(VIEW_CHANNEL)) return {};
  if (is_voice(place.type) && !bits.has(CONNECT)) bits.bits &= ~(1ull << MANAGE_CHANNELS);
  return bits;
}

}
