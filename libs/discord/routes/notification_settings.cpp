#include "discord/routes/notification_settings.h"

#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Value with_mute(Value fields, const std::optional<Mute>& mute) {
  if (mute) fields.set("muted", mute->muted);
  if (mute && mute->muted)
    fields.set("mute_config",
               object({{"selected_time_window", mute->seconds}, {"end_time", null_if_empty(mute->until)}}));
  return without_nulls(fields);
}

Value fields_of(const ChannelNotificationChanges& changes) {
  return with_mute(
      object({{"message_notifications", changes.level}, {"flags", changes.flags}, {"collapsed", changes.collapsed}}),
      changes.mute);
}

Value fields_of(const GuildNotificationChanges& changes) {
  Value overrides;
  for (const auto& [id, channel] : changes.channels) overrides.set(to_string(id), fields_of(channel));
  return with_mute(object({{"message_notifications", changes.level},
                           {"notify_highlights", changes.notify_highlights},
                           {"flags", changes.flags},
                           {"suppress_everyone", changes.suppress_everyone},
                           {"suppress_roles", changes.suppress_roles},
                           {"mute_scheduled_events", changes.mute_scheduled_events},
                           {"mobile_push", changes.mobile_push},
                           {"hide_muted_channels", changes.hide_muted_channels},
                           {"channel_overrides", overrides}}),
                   changes.mute);
}

}

Route<> change_guild_notifications(const std::map<Snowflake, GuildNotificationChanges>& by_guild) {
  Value guilds;
  for (const auto& [guild, changes] : by_guild) guilds.set(to_string(guild), fields_of(changes));
  return {Patch, path("/users/@me/guilds/settings"), one_field("guilds", guilds)};
}

Route<> change_conversation_notifications(Snowflake channel, const ChannelNotificationChanges& changes) {
  return {Patch, path("/users/@me/guilds/@me/settings"),
          fields_together(fields_of(GuildNotificationChanges{.channels = {{channel, changes}}}))};
}

Route<> change_thread_notifications(Snowflake thread, const ChannelNotificationChanges& changes) {
  using namespace model::notification_level;
  Value flags;  // one for each level; none: as its channel has it
  if (changes.level) flags = changes.level == INHERITED ? 0 : 2 << *changes.level;
  return {Patch, path("/channels/{}/thread-members/@me/settings", thread),
          fields_together(with_mute(object({{"flags", flags}}), changes.mute))};
}

}
