#include "store/guilds.h"

#include <algorithm>

#include "discord/model/lenient.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/payload.h"
#include "store/presences.h"
#include "store/roles.h"
#include "store/voice_states.h"
#include "store/writer.h"
#include "text/format/local_time.h"

namespace store {
namespace {

void index_emojis(const Store& store, const Index& index) {
  index.emojis.emplace();
  for (const auto& [id, guild] : store->guilds)
    for (const GuildEmoji& emoji : guild.emojis)
      if (emoji.id) index.emojis->try_emplace(*emoji.id, KnownEmoji{&emoji, id});
}

void claim_stickers(Guild& guild) {
  for (Sticker& sticker : guild.stickers) sticker.guild_id = guild.id;
}

// The parts of a guild's payload that need its id first are read last.
struct Parts {
  std::optional<json::Reader> threads, members, voice_states, presences, events;

  std::optional<json::Reader>* part(std::string_view key) {
    if (key == "threads") return &threads;
    if (key == "members") return &members;
    if (key == "voice_states") return &voice_states;
    if (key == "presences") return &presences;
    if (key == "guild_scheduled_events") return &events;
    return nullptr;
  }
};

void read_guild(json::Reader& reader, Guild& guild, Parts& parts, int64_t& joined_ms) {
  if (reader.next() == json::Kind::List) return void(take(reader, guild));  // its fields by place
  for (json::Members member(reader); member.next();) {
    if (member.key == "id") {
      guild.id = id_from(reader).value_or(Snowflake{});
    } else if (member.key == "properties") {
      read_guild(reader, guild, parts, joined_ms);
    } else if (member.key == "joined_at") {
      std::string joined;
      if (take(reader, joined)) joined_ms = format::unix_ms_of(joined).value_or(0);
    } else if (auto* part = parts.part(member.key)) {
      *part = reader;
    } else {
      apply_field(guild, member.key, reader);
    }
  }
}

// Roles are also reported one by one. A role that was reported later than this list stays as it is, and one that was
// deleted later doesn't come back.
void take_roles(const Writer& writer, Guild& guild, json::Reader& reader) {
  Guild told;
  Dates& dates = writer.index.dates;
  if (!writer.take_news(dates.guilds[guild.id].roles) || !apply_field(told, "roles", reader)) return;
  const auto take_news = [&](const Role& role) { return writer.take_news(dates.roles[role.id]); };
  std::erase_if(told.roles, std::not_fn(take_news));
  for (Role& known : guild.roles)
    if (!std::ranges::count(told.roles, known.id, &Role::id) && !take_news(known))
      told.roles.push_back(std::move(known));
  guild.roles = std::move(told.roles);
}

void take_field(const Writer& writer, Guild& guild, std::string_view key, json::Reader& reader) {
  GuildDates& dates = writer.index.dates.guilds[guild.id];
  if (key == "channels" || key == "id" || key == "guild_id") return;
  if (key == "roles") return take_roles(writer, guild, reader);
  if (!writer.take_news(key == "emojis" ? dates.emojis : key == "stickers" ? dates.stickers : dates.record)) return;
  apply_field(guild, key, reader);
}

// Channels that the payload lacks were deleted while the client was away.
void drop_missing_channels(const Writer& writer, Snowflake guild, const std::vector<Snowflake>& before) {
  if (before.empty()) return;
  const auto& now = writer->guild_channels[guild];
  const std::unordered_set<Snowflake> still_there(now.begin(), now.end());
  for (const Snowflake channel : before)
    if (!still_there.contains(channel)) erase_channel(writer, channel);
}

}

GuildIndex& guild_index(const Store& store, const Guild& guild) {
  const auto [place, made] = Writer::index_of(store).guilds.try_emplace(guild.id);
  GuildIndex& index = place->second;
  if (made) {
    index.roles.reserve(guild.roles.size());
    for (const Role& role : guild.roles) index.roles.push_back(&role);
    std::ranges::sort(index.roles, {}, &Role::id);
  }
  return index;
}

const Guild* guild(const Store& store, Snowflake id) {
  return look_up(store->guilds, id);
}

const Role* role(const Store& store, std::optional<Snowflake> guild_id, Snowflake id) {
  const Guild* known = guild_id ? guild(store, *guild_id) : nullptr;
  if (!known) return nullptr;
  const auto& roles = guild_index(store, *known).roles;
  const auto place = std::ranges::lower_bound(roles, id, {}, &Role::id);
  return place != roles.end() && (*place)->id == id ? *place : nullptr;
}

KnownEmoji find_emoji(const Store& store, Snowflake id) {
  const Index& index = Writer::index_of(store);
  if (!index.emojis) index_emojis(store, index);
  const KnownEmoji* known = look_up(*index.emojis, id);
  return known ? *known : KnownEmoji{};
}

std::optional<Snowflake> owner_crown_user(const Store& store, Snowflake id) {
  const Guild* known = guild(store, id);
  if (!known) return {};
  const bool shown_by_role = std::ranges::any_of(
      known->roles, [](const Role& role) { return role.hoist && role.permissions.has(ADMINISTRATOR); });
  return shown_by_role ? std::nullopt : known->owner_id;
}

Snowflake put_guild(Store& store, json::Reader& reader, AsOf as_of) {
  Guild fresh;
  Parts parts;
  int64_t joined_ms = 0;
  read_guild(reader, fresh, parts, joined_ms);
  const Snowflake id = fresh.id;
  if (!id.value) return {};

  const Writer writer(store, as_of);
  claim_stickers(fresh);
  std::vector<Channel> channels = std::move(fresh.channels);
  fresh.channels = {};
  const std::vector<Snowflake> before = std::exchange(writer->guild_channels[id], {});
  writer->guild_channels[id].reserve(channels.size());
  writer->guilds[id] = std::move(fresh);
  for (Channel& channel : channels) {
    channel.guild_id = id;
    put_channel(writer, std::move(channel));
  }
  drop_missing_channels(writer, id, before);

  for_each(parts.threads, [&](json::Reader& thread) { put_thread(writer, id, thread); });
  for_each(parts.members, [&](json::Reader& member) { apply_member_update(store, id, member, as_of); });
  for_each(parts.voice_states, [&](json::Reader& state) { apply_voice_state(store, id, state, as_of); });
  for_each(parts.presences, [&](json::Reader& presence) { apply_guild_presence(store, presence, as_of); });
  writer.index.upcoming_events.erase(id);
  for_each(parts.events, [&](json::Reader& event) { put_scheduled_event(writer, id, event); });
  if (Member* me = joined_ms && writer->me ? look_up(writer->members[id], writer->me->id) : nullptr)
    me->joined = snowflake_at(joined_ms);
  return id;
}

void apply_guild_create(Store& store, json::Reader& reader, AsOf as_of) {
  const Snowflake id = put_guild(store, reader, as_of);
  if (!id.value) return;
  const Writer writer(store, as_of);
  GuildDates& dates = writer.index.dates.guilds[id];
  for (Date* date : {&dates.record, &dates.roles, &dates.emojis, &dates.stickers}) writer.take_last_word(*date);
  for (const Snowflake channel : writer->guild_channels[id])
    writer.take_last_word(writer.index.dates.channels[channel]);
  auto& joined = writer.index.joined_guilds;
  if (std::ranges::find(joined, id) == joined.end()) joined.insert(joined.begin(), id);
  order_guilds(writer);
  // After an outage, the gateway doesn't report what was written during it.
  for (auto& [channel, history] : writer.index.histories)
    if (guild_of(store, channel) == id) freeze(history);
  writer.guild_changed(id);
  writer.emojis_changed();
}

void apply_guild_update(Store& store, json::Reader& reader, AsOf as_of) {
  const Writer writer(store, as_of);
  Guild* known = look_up(writer->guilds, reader.get<Snowflake>("guild_id", reader.get<Snowflake>("id")));
  if (!known) return;
  for (json::Members member(reader); member.next();) take_field(writer, *known, member.key, reader);
  claim_stickers(*known);
  writer.guild_changed(known->id);
  writer.emojis_changed();
}

void apply_guild_delete(Store& store, Snowflake id, AsOf as_of) {
  const Writer writer(store, as_of);
  erase_channels_of(writer, id);
  writer->guilds.erase(id);
  writer->members.erase(id);
  writer.index.dates.members.erase(id);
  writer->guild_notifications.erase(id);
  writer.take_last_word(writer.index.dates.notifications[id]);
  writer.index.dates.left_guilds[id] = ++writer.index.dates.now;
  std::erase_if(writer->member_lists, [&](const auto& list) { return list.first.first == id; });
  std::erase_if(writer->requested_members, [&](const auto& asked) { return asked.first == id; });
  erase_channel_notifications(writer, id);
  writer.index.member_counts.erase(id);
  writer.index.upcoming_events.erase(id);
  std::erase(writer.index.joined_guilds, id);
  order_guilds(writer);
  writer.guild_changed(id);
  writer.emojis_changed();
}

void apply_role_update(Store& store, json::Reader& reader, AsOf as_of) {
  auto payload = part(reader, "role");
  Role fresh;
  if (payload && take(*payload, fresh)) set_role(store, reader.get<Snowflake>("guild_id"), std::move(fresh), as_of);
}

void apply_role_delete(Store& store, json::Reader& reader, AsOf as_of) {
  remove_role(store, reader.get<Snowflake>("guild_id"), reader.get<Snowflake>("role_id"), as_of);
}

}
