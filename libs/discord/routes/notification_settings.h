#pragma once

#include <cstdint>
#include <map>

#include "discord/routes/route.h"

namespace discord::routes {

struct Mute {
  bool muted = false;
  int64_t seconds = 0;  // what the user chose; -1: until turned off
  std::string until;    // RFC 3339; empty: until turned off
};

// In these two records only what is given is sent.
struct ChannelNotificationChanges {
  std::optional<Mute> mute;
  std::optional<uint8_t> level;
  std::optional<uint64_t> flags;
  std::optional<bool> collapsed;
};

struct GuildNotificationChanges {
  std::optional<Mute> mute;
  std::optional<uint8_t> level, notify_highlights;
  std::optional<uint64_t> flags;
  std::optional<bool> suppress_everyone, suppress_roles, mute_scheduled_events, mobile_push, hide_muted_channels;
  std::map<Snowflake, ChannelNotificationChanges> channels;
};

Route<> change_guild_notifications(const std::map<Snowflake, GuildNotificationChanges>& by_guild);
Route<> change_conversation_notifications(Snowflake channel, const ChannelNotificationChanges& changes);
Route<> change_thread_notifications(Snowflake thread, const ChannelNotificationChanges& changes);

}
