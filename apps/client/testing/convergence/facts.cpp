#include "testing/convergence/facts.h"

#include <algorithm>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "store/scheduled_events.h"
#include "store/voice_states.h"

namespace testing::convergence {
namespace {

using discord::model::Snowflake;

template <class List, class Text> std::string sorted(const List& list, Text text) {
  std::vector<std::string> texts;
  for (const auto& one : list) texts.push_back(text(one));
  std::ranges::sort(texts);
  return fmt::format("{}", fmt::join(texts, ", "));
}

std::string sorted_ids(const auto& ids) {
  return sorted(ids, [](Snowflake id) { return to_string(id); });
}

std::string tree(const store::Store& store, Snowflake guild) {
  std::string text;
  for (const auto& entry : store::guild_channel_tree(store, guild))
    text += fmt::format("{} {} in {}, ", entry.id.value, entry.name, entry.category.value_or(Snowflake{}).value);
  return text;
}

void add_guild(const store::Store& store, const store::Guild& guild, Facts& facts) {
  const std::string id = to_string(guild.id);
  const auto name = [](const auto& one) { return one.name; };
  facts["server " + id] = fmt::format("{} owner {}", guild.name, guild.owner_id.value_or(Snowflake{}).value);
  facts["roles " + id] = sorted(guild.roles, [](const store::Role& role) {
    return fmt::format("{} {} {} at {} in {}", role.id.value, role.name, role.permissions.bits, role.position,
                       role.color);
  });
  facts["channel tree " + id] = tree(store, guild.id);
  facts["emoji " + id] = sorted(guild.emojis, name);
  facts["stickers " + id] = sorted(guild.stickers, name);
  facts["server notifications " + id] = fmt::format("muted {} level {}", store::guild_muted(store, guild.id),
                                                    store::guild_notification_level(store, guild.id));
  facts["events " + id] = sorted(store::upcoming_events(store, guild.id), name);
  facts["server unread " + id] = std::to_string(store::guild_has_unread(store, guild.id));
  if (const store::Member* me = store->me ? store::member(store, guild.id, store->me->id) : nullptr)
    facts["own member " + id] =
        fmt::format("'{}' roles {} silent until {}", me->nick, sorted_ids(me->roles), me->timed_out_until);
}

void add_channel(const store::Store& store, const store::Channel& channel, Facts& facts) {
  const std::string id = to_string(channel.id);
  const auto overwrite = [](const store::PermissionOverwrite& one) {
    return fmt::format("{}+{}-{}", one.id.value, one.allow.bits, one.deny.bits);
  };
  facts["channel " + id] = fmt::format(
      "type {} '{}' '{}' parent {} position {} every {} s locked {} people {} overwrites {}", int(channel.type),
      channel.name, channel.topic.value_or(""), channel.parent_id.value_or(Snowflake{}).value, channel.position,
      channel.rate_limit_per_user, channel.thread_metadata && channel.thread_metadata->locked,
      sorted(channel.recipients, [](const store::User& user) { return to_string(user.id); }),
      sorted(channel.permission_overwrites, overwrite));
  facts["tags " + id] = sorted(channel.available_tags, [](const store::ForumTag& tag) { return tag.name; });
  const bool is_visible = store::can_view_channel(store, channel.id);
  facts["visible " + id] = std::to_string(is_visible);
  if (!is_visible) return;
  facts["notifications " + id] = fmt::format("muted {} level {} collapsed {}", store::channel_muted(store, channel.id),
                                             store::notification_level(store, channel.id),
                                             store::channel_notifications(store, channel.id).collapsed);
  if (is_thread(channel.type)) facts["joined " + id] = std::to_string(store->joined_threads.contains(channel.id));
  facts["newest message " + id] = to_string(channel.last_message_id.value_or(Snowflake{}));
  facts["unread " + id] = std::to_string(store::channel_unread(store, channel.id));
  facts["mentions " + id] = std::to_string(store::mention_count(store, channel.id));
  facts["in voice " + id] = sorted(store::voice_members(store, channel.id), [&](Snowflake user) {
    const store::VoiceFlags flags = store::voice_state_flags(store, channel.id, user);
    return fmt::format("{} muted {} deafened {} by the server {} {}", user.value, flags.muted, flags.deafened,
                       flags.server_muted, flags.server_deafened);
  });
}

}

Facts facts_of(const store::Store& store) {
  Facts facts;
  for (const auto& [id, guild] : store->guilds) add_guild(store, guild, facts);
  for (const auto& [id, channel] : store->channels)
    if (!channel.thread_metadata || !channel.thread_metadata->archived) add_channel(store, channel, facts);
  facts["message requests"] = sorted_ids(store::message_requests(store));
  facts["conversations"] = "";
  for (const Snowflake id : store::conversations(store)) facts["conversations"] += to_string(id) + " ";
  for (const auto& [id, one] : store->relationships)
    if (one.type != store::RelationshipType::None || one.user_ignored)
      facts["relationship " + to_string(id)] =
          fmt::format("{} ignored {} '{}'", int(one.type), one.user_ignored, one.nickname);
  for (const auto& [id, user] : store->users) {
    if (store->me && id == store->me->id) continue;
    const auto presence = store->presences.find(id);
    facts["presence " + to_string(id)] = presence == store->presences.end() ? "offline" : presence->second.status;
    facts["name " + to_string(id)] = store::user_display_name(store, id);
  }
  return facts;
}

}
