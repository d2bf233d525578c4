#include "store/notification_settings.h"

#include <algorithm>

#include "base/json/record.h"
#include "discord/model/flags.h"
#include "discord/model/lenient.h"
#include "discord/model/type_numbers.h"
#include "store/channels.h"
#include "store/payload.h"
#include "store/writer.h"
#include "text/format/local_time.h"

namespace store {
namespace {

using namespace discord::model::notification_level;

constexpr Snowflake PRIVATE{0};  // the record of all private conversations

template <class Settings> bool read_mute_end(json::Reader& reader, Settings& settings) {
  const json::Value mute = reader.value();
  settings.muted_until = mute["end_time"].text();
  return !reader.failed();
}

constexpr uint8_t MOST_LEVEL = 2;

std::optional<uint8_t> level_in(json::Reader& reader) {
  std::optional<uint8_t> level;
  return discord::model::take(reader, level) && level <= MOST_LEVEL ? level : std::nullopt;
}

bool read_guild_level(json::Reader& reader, GuildNotifications& settings) {
  settings.level = level_in(reader).value_or(INHERITED);
  return !reader.failed();
}

bool read_mobile_push(json::Reader& reader, GuildNotifications& settings) {
  const json::Value push = reader.value();
  settings.mobile_push = push.kind() != json::Kind::Bool || push.boolean();
  return !reader.failed();
}

// 3 stands for the category's or the guild's.
bool read_channel_level(json::Reader& reader, ChannelNotifications& settings) {
  settings.level = level_in(reader);
  return !reader.failed();
}

constexpr json::Fields guild_fields{
    json::nullable<&GuildNotifications::muted>("muted"),
    json::Field<GuildNotifications>{"mute_config", read_mute_end<GuildNotifications>, nullptr},
    json::Field<GuildNotifications>{"message_notifications", read_guild_level, nullptr},
    json::nullable<&GuildNotifications::flags>("flags"),
    json::nullable<&GuildNotifications::notify_highlights>("notify_highlights"),
    json::nullable<&GuildNotifications::suppress_everyone>("suppress_everyone"),
    json::nullable<&GuildNotifications::suppress_roles>("suppress_roles"),
    json::nullable<&GuildNotifications::mute_scheduled_events>("mute_scheduled_events"),
    json::Field<GuildNotifications>{"mobile_push", read_mobile_push, nullptr},
    json::nullable<&GuildNotifications::hide_muted_channels>("hide_muted_channels"),
};

constexpr json::Fields channel_fields{
    json::nullable<&ChannelNotifications::muted>("muted"),
    json::Field<ChannelNotifications>{"mute_config", read_mute_end<ChannelNotifications>, nullptr},
    json::Field<ChannelNotifications>{"message_notifications", read_channel_level, nullptr},
    json::nullable<&ChannelNotifications::flags>("flags"),
    json::nullable<&ChannelNotifications::collapsed>("collapsed"),
};

// A thread's level is one of the flags of its member.
bool read_member_flags(json::Reader& reader, ChannelNotifications& settings) {
  constexpr uint64_t FLAGS[] = {1 << 1, 1 << 2, 1 << 3};  // by notification_level
  uint64_t flags = 0;
  discord::model::take(reader, flags);
  for (uint8_t level = ALL_MESSAGES; level <= MOST_LEVEL; ++level)
    if (flags & FLAGS[level]) settings.level = level;
  return !reader.failed();
}

constexpr json::Fields thread_member_fields{
    json::nullable<&ChannelNotifications::muted>("muted"),
    json::Field<ChannelNotifications>{"mute_config", read_mute_end<ChannelNotifications>, nullptr},
    json::Field<ChannelNotifications>{"flags", read_member_flags, nullptr},
};

template <class Settings> bool lasts(const Settings& settings, Clock::time_point now) {
  if (!settings.muted) return false;
  if (settings.muted_until.empty()) return true;
  const auto end = format::unix_ms_of(settings.muted_until);
  return !end || now < Clock::time_point(std::chrono::milliseconds(*end));
}

// Asks about the channel, then about what contains it: a thread's channel, the category.
template <class Answer> bool first_upwards(const Store& store, Snowflake id, Answer answer) {
  constexpr int MOST_LEVELS = 3;
  for (int level = 0; level < MOST_LEVELS; ++level) {
    if (answer(id)) return true;
    const Channel* known = channel(store, id);
    const Channel* above = known && known->parent_id ? channel(store, *known->parent_id) : nullptr;
    if (!above || above->guild_id != known->guild_id) return false;
    id = above->id;
  }
  return false;
}

// A dispatch may name another guild's channel.
void mark_if_elsewhere(const Writer& writer, Snowflake guild, Snowflake channel) {
  const Channel* known = look_up(writer->channels, channel);
  if (known && known->guild_id.value_or(PRIVATE) != guild) channel_changed(writer, *known);
}

void put_channel_notifications(const Writer& writer, Snowflake guild, Snowflake channel, json::Reader& entry) {
  ChannelNotifications settings;
  json::Reader ahead = entry;
  if (!channel.value || !channel_fields.read(ahead, settings, "ChannelNotifications")) return;
  writer->channel_notifications[channel] = std::move(settings);
  writer.index.channels_with_notifications[guild].push_back(channel);
  mark_if_elsewhere(writer, guild, channel);
}

void settings_changed(const Writer& writer, Snowflake guild) {
  if (guild == PRIVATE)
    writer.private_channels_changed();
  else
    writer.guild_changed(guild);
  writer.index.next_mute_end = {};
  ++writer->revisions.settings;
}

}

void put_thread_notifications(const Writer& writer, Snowflake thread, json::Reader member) {
  ChannelNotifications settings;
  const Snowflake guild = guild_of(writer.store(), thread).value_or(PRIVATE);
  if (!thread_member_fields.read(member, settings, "ThreadMember")) return;
  if (!writer.take_news(writer.index.dates.notifications[guild])) return;
  writer->channel_notifications[thread] = std::move(settings);
  writer.index.next_mute_end = {};
  ++writer->revisions.settings;
}

void erase_channel_notifications(const Writer& writer, Snowflake guild) {
  const auto channels = writer.index.channels_with_notifications.extract(guild);
  if (!channels) return;
  for (const Snowflake channel : channels.mapped()) {
    writer->channel_notifications.erase(channel);
    mark_if_elsewhere(writer, guild, channel);
  }
}

const GuildNotifications& guild_notifications(const Store& store, std::optional<Snowflake> guild) {
  static const GuildNotifications NONE{.level = INHERITED};
  const auto* known = look_up(store->guild_notifications, guild.value_or(PRIVATE));
  return known ? *known : NONE;
}

const ChannelNotifications& channel_notifications(const Store& store, Snowflake channel) {
  static const ChannelNotifications NONE;
  const auto* known = look_up(store->channel_notifications, channel);
  return known ? *known : NONE;
}

bool guild_muted(const Store& store, Snowflake guild, Clock::time_point now) {
  return lasts(guild_notifications(store, guild), now);
}

bool channel_muted(const Store& store, Snowflake id, Clock::time_point now) {
  return first_upwards(store, id, [&](Snowflake place) { return lasts(channel_notifications(store, place), now); });
}

bool is_chosen(const Store& store, Snowflake id) {
  if (!(guild_notifications(store, guild_of(store, id)).flags & guild_settings_flag::ONLY_OPTED_IN)) return true;
  return first_upwards(store, id, [&](Snowflake place) {
    return (channel_notifications(store, place).flags & channel_settings_flag::OPTED_IN) != 0;
  });
}

bool is_unread_by_mentions(const Store& store, Snowflake id) {
  using namespace channel_settings_flag;
  uint64_t choice = 0;
  first_upwards(store, id, [&](Snowflake place) {
    return (choice = channel_notifications(store, place).flags & (UNREAD_BY_MENTIONS | UNREAD_BY_ALL)) != 0;
  });
  if (choice) return choice == UNREAD_BY_MENTIONS;
  return (guild_notifications(store, guild_of(store, id)).flags & guild_settings_flag::UNREAD_BY_MENTIONS) != 0;
}

uint8_t guild_notification_level(const Store& store, std::optional<Snowflake> guild) {
  const uint8_t mine = guild_notifications(store, guild).level;
  if (mine != INHERITED) return mine;
  const Guild* known = guild ? look_up(store->guilds, *guild) : nullptr;
  return known && known->default_message_notifications == ONLY_MENTIONS ? ONLY_MENTIONS : ALL_MESSAGES;
}

uint8_t notification_level(const Store& store, Snowflake id) {
  std::optional<uint8_t> level;
  first_upwards(store, id,
                [&](Snowflake place) { return (level = channel_notifications(store, place).level).has_value(); });
  return level ? *level : guild_notification_level(store, guild_of(store, id));
}

void apply_guild_settings_update(Store& store, json::Reader& reader, AsOf as_of) {
  json::Reader entry = reader;
  GuildNotifications settings{.level = INHERITED};
  if (!guild_fields.read(entry, settings, "GuildNotifications")) return skipped("notification settings", entry);
  const Writer writer(store, as_of);
  const auto guild = reader.get<Snowflake>("guild_id", PRIVATE);
  if (!writer.take_news(writer.index.dates.notifications[guild])) return;
  writer->guild_notifications[guild] = std::move(settings);

  erase_channel_notifications(writer, guild);
  if (auto overrides = part(reader, "channel_overrides")) {
    // A list, or an object with the channels' ids as keys.
    if (overrides->next() == json::Kind::Object)
      for (json::Members channel(*overrides); channel.next();)
        put_channel_notifications(writer, guild, id_from(channel.key).value_or(Snowflake{}), *overrides);
    else
      for_each(*overrides, [&](json::Reader& entry) {
        put_channel_notifications(writer, guild, entry.get<Snowflake>("channel_id"), entry);
      });
  }
  settings_changed(writer, guild);
}

void change_guild_notifications(Store& store, Snowflake guild, GuildNotifications settings, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!writer.take_news(writer.index.dates.notifications[guild])) return;
  writer->guild_notifications[guild] = std::move(settings);
  settings_changed(writer, guild);
}

void change_channel_notifications(Store& store, std::optional<Snowflake> owner, Snowflake channel,
                                  ChannelNotifications settings, AsOf as_of) {
  const Writer writer(store, as_of);
  const Snowflake guild = owner.value_or(PRIVATE);
  if (!writer.take_news(writer.index.dates.notifications[guild])) return;
  if (writer->channel_notifications.insert_or_assign(channel, std::move(settings)).second)
    writer.index.channels_with_notifications[guild].push_back(channel);
  settings_changed(writer, guild);
}

void end_mutes(Store& store, Clock::time_point now) {
  const Writer writer(store, AsOf::mine());
  Clock::time_point& next = writer.index.next_mute_end;
  if (now < next) return;
  next = Clock::time_point::max();
  const auto ends = [&](auto& settings) {
    const auto until = settings.muted ? format::unix_ms_of(settings.muted_until) : std::nullopt;
    const Clock::time_point end = until ? Clock::time_point(std::chrono::milliseconds(*until)) : next;
    next = std::min(next, end);
    if (!until || now < end) return false;
    settings.muted = false;
    settings.muted_until.clear();
    return true;
  };
  std::vector<Snowflake> changed;
  for (auto& [guild, settings] : writer->guild_notifications)
    if (ends(settings)) changed.push_back(guild);
  for (auto& [channel, settings] : writer->channel_notifications)
    if (ends(settings)) changed.push_back(guild_of(store, channel).value_or(PRIVATE));
  for (const Snowflake guild : changed) settings_changed(writer, guild);
}

Clock::time_point next_mute_end(const Store& store) {
  return Writer::index_of(store).next_mute_end;
}

}
