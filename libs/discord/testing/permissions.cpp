#include "discord/testing/permissions.h"

#include <algorithm>

#include "discord/model/channel.h"

namespace discord::testing {
namespace {

using enum model::Permission;

// Decimal text or a number, as ids are.
Permissions bits_of(const json::Value& value) {
  return {id_of(value).value};
}

bool is_timed_out(const json::Value& member) {
  return member["communication_disabled_until"].text() > timestamp();
}

}

Permissions permissions_in(const Guild& guild, Snowflake person) {
  if (!guild.members.contains(person)) return {};
  if (id_of(guild.record["owner_id"]) == person) return Permissions::all();
  Permissions granted;
  for (const auto& [id, role] : guild.roles)
    if (has_role(guild, person, id)) granted.bits |= bits_of(role["permissions"]).bits;
  return granted.has(ADMINISTRATOR) ? Permissions::all() : granted;
}

Permissions permissions_in(const World& world, const Channel& channel, Snowflake person) {
  if (!channel.guild) return std::ranges::count(channel.people, person) ? Permissions::all() : Permissions{};
  const Guild& guild = world.guilds.at(*channel.guild);
  if (!guild.members.contains(person)) return {};
  Permissions granted = permissions_in(guild, person);
  if (granted.has(ADMINISTRATOR)) return granted;

  // Three layers, each of which overrides the one before: @everyone, all the person's roles together, the person.
  struct Layer {
    uint64_t allow = 0, deny = 0;
  } layers[3];
  for (const auto& [id, for_member, allow, deny] : overwrites_of(world, channel)) {
    if (for_member ? id != person : !has_role(guild, person, id)) continue;
    Layer& layer = layers[for_member ? 2 : id != guild.id];
    layer.allow |= allow.bits;
    layer.deny |= deny.bits;
  }
  for (const Layer& layer : layers) granted.bits = (granted.bits & ~layer.deny) | layer.allow;
  if (is_timed_out(guild.members.at(person)))
    granted.bits &= bits_of(permission_bits({VIEW_CHANNEL, READ_MESSAGE_HISTORY})).bits;
  const bool is_for_talk = is_voice(model::ChannelType(channel.record["type"].integer().value_or(0)));
  if (is_for_talk && !granted.has(CONNECT)) granted.bits &= ~bits_of(permission_bits({MANAGE_CHANNELS})).bits;
  return granted.has(VIEW_CHANNEL) ? granted : Permissions{};
}

Rank rank_of(Snowflake id, const json::Value& role) {
  return {role["position"].integer().value_or(0), ~id.value};
}

Rank rank(const Guild& guild, Snowflake person) {
  if (id_of(guild.record["owner_id"]) == person) return {UINT64_MAX, 0};
  Rank highest;
  for (const auto& [id, role] : guild.roles)
    if (has_role(guild, person, id)) highest = std::max(highest, rank_of(id, role));
  return highest;
}

bool has_role(const Guild& guild, Snowflake person, Snowflake role) {
  const auto member = guild.members.find(person);
  if (member == guild.members.end()) return false;
  return role == guild.id || std::ranges::count(member->second["roles"].items(), role, id_of) > 0;
}

std::vector<model::PermissionOverwrite> overwrites_of(const World& world, const Channel& channel) {
  const auto parent = world.channels.find(id_of(channel.record["parent_id"]));
  if (is_thread(model::ChannelType(channel.record["type"].integer().value_or(0))) && parent != world.channels.end())
    return overwrites_of(world, parent->second);
  std::vector<model::PermissionOverwrite> overwrites;
  for (const json::Value& one : channel.record["permission_overwrites"].items())
    overwrites.push_back({id_of(one["id"]), one["type"].integer() == 1, bits_of(one["allow"]), bits_of(one["deny"])});
  return overwrites;
}

json::Value permission_bits(std::initializer_list<Permission> permissions) {
  uint64_t bits = 0;
  for (const Permission permission : permissions) bits |= uint64_t(1) << permission;
  return std::to_string(bits);
}

json::Value overwrite_record(const json::Value& sent) {
  return json::object({{"id", id_of(sent["id"])},
                       {"type", sent["type"].integer().value_or(0)},
                       {"allow", std::to_string(bits_of(sent["allow"]).bits)},
                       {"deny", std::to_string(bits_of(sent["deny"]).bits)}});
}

}
