#include "store/names.h"

#include <algorithm>
#include <cmath>

#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

std::string_view recipient_name(const Store& store, const User& recipient) {
  const Relationship* friendship = relationship(store, recipient.id);
  if (friendship && !friendship->nickname.empty()) return friendship->nickname;
  const User* known = user(store, recipient.id);
  return display_name(known ? *known : recipient);
}

std::string join_names(const Store& store, std::span<const User> recipients) {
  std::string names;
  for (const User& recipient : recipients) (names += names.empty() ? "" : ", ") += recipient_name(store, recipient);
  return names;
}

// The highest role that is wanted. Of two at one position it is the later one in the guild's list.
template <class Wanted>
const Role* highest(const Store& store, std::optional<Snowflake> guild, std::span<const Snowflake> ids, Wanted wanted) {
  const Role* best = nullptr;
  for (const Snowflake id : ids) {
    const Role* held = role(store, guild, id);
    if (!held || !wanted(*held)) continue;
    if (!best || std::pair(held->position, held) > std::pair(best->position, best)) best = held;
  }
  return best;
}

uint32_t paler(uint32_t color, float saturation) {
  const float red = float(color >> 16 & 255), green = float(color >> 8 & 255), blue = float(color & 255);
  const float light = .299f * red + .587f * green + .114f * blue;
  const auto channel = [&](float value) { return uint32_t(std::lround(light + (value - light) * saturation)); };
  const uint32_t mixed = channel(red) << 16 | channel(green) << 8 | channel(blue);
  return std::max(mixed, 1u);  // black would mean no colour
}

}

std::string_view nickname_for(const Store& store, std::optional<Snowflake> guild, std::optional<Snowflake> channel_id,
                              Snowflake user) {
  if (guild) {
    const Member* known = member(store, guild, user);
    return known ? known->nick : std::string_view();
  }
  if (channel_id) {
    const Channel* place = channel(store, *channel_id);
    if (!place || (place->type != ChannelType::Dm && place->type != ChannelType::GroupDm)) return {};
  }
  const Relationship* friendship = relationship(store, user);
  return friendship ? friendship->nickname : std::string_view();
}

std::string_view name_in(const Store& store, std::optional<Snowflake> guild, std::optional<Snowflake> channel,
                         const User& user) {
  const std::string_view nickname = nickname_for(store, guild, channel, user.id);
  return nickname.empty() ? display_name(user) : nickname;
}

std::string_view user_display_name(const Store& store, Snowflake id) {
  const User* known = user(store, id);
  return known ? display_name(*known) : std::string_view();
}

std::string_view channel_display_name(const Store& store, const Channel& channel) {
  if (!channel.name.empty()) return channel.name;
  const Index& index = Writer::index_of(store);
  if (channel.recipients.empty()) return index.unnamed;
  const auto [name, is_new] = index.joined_names.try_emplace(channel.id);
  if (is_new) name->second = join_names(store, channel.recipients);
  return name->second;
}

std::string_view channel_name(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  return known ? channel_display_name(store, *known) : "unknown";
}

bool is_nameless_group(const Channel& channel) {
  return channel.type == ChannelType::GroupDm && channel.name.empty();
}

std::string_view role_name(const Store& store, std::optional<Snowflake> guild, Snowflake id) {
  const Role* known = role(store, guild, id);
  return known ? known->name : std::string_view();
}

const Role* coloured_role(const Store& store, std::optional<Snowflake> guild, std::span<const Snowflake> roles) {
  return highest(store, guild, roles, [](const Role& role) { return role.color != 0; });
}

std::optional<uint32_t> member_color(const Store& store, std::optional<Snowflake> guild,
                                     std::span<const Snowflake> roles) {
  constexpr float FULL = 0.995f;
  const Role* coloured = coloured_role(store, guild, roles);
  if (!coloured) return {};
  return store->color_saturation < FULL ? paler(coloured->color, store->color_saturation) : coloured->color;
}

const Role* icon_role(const Store& store, std::optional<Snowflake> guild, std::span<const Snowflake> roles) {
  return highest(store, guild, roles,
                 [](const Role& role) { return !role.icon.empty() || !role.unicode_emoji.empty(); });
}

void set_color_saturation(Store& store, float saturation) {
  Writer(store, AsOf::mine())->color_saturation = saturation;
}

void set_words(Store& store, std::string unnamed, std::string someone) {
  const Writer writer(store, AsOf::mine());
  writer.index.unnamed = std::move(unnamed);
  writer.index.someone = std::move(someone);
  writer.names_changed();
}

}
