#pragma once

#include <vector>

#include "base/json/table.h"
#include "discord/model/channel.h"
#include "discord/routes/checked_rights.h"
#include "discord/routes/route.h"

// The settings of channels. Answers of type json::Value contain the channel as it is now, for the store.
namespace discord::routes {

// A custom emoji has an id, a standard emoji only a name: itself. Neither: none is chosen.
struct EmojiChoice {
  std::optional<Snowflake> id;
  std::string name;
  bool empty() const { return !id && name.empty(); }
  bool operator==(const EmojiChoice&) const = default;
};

// What can be changed of a channel, a category or a thread.
struct ChannelEdit {
  static constexpr uint32_t SPOILER = 1 << 21;  // of the flags

  std::string name, topic;
  uint32_t rate_limit_per_user = 0;
  bool nsfw = false;
  uint32_t flags = 0;
  uint32_t bitrate = 0, user_limit = 0;
  std::string rtc_region;  // empty: automatic
  uint32_t default_thread_rate_limit_per_user = 0;
  uint32_t default_auto_archive_duration = 0;  // minutes
  uint8_t default_forum_layout = 0, default_sort_order = 0;
  bool matches_all_tags = false;
  EmojiChoice default_reaction_emoji;
  bool operator==(const ChannelEdit&) const = default;
};
ChannelEdit edit_of(const Channel&);  // without the region, which a Channel doesn't keep

Route<json::Value> modify_channel(Snowflake channel, const ChannelEdit& saved, const ChannelEdit& edited);

struct VoiceRegion {
  std::string id, name;
  bool deprecated = false;
  static const json::Table table;
};
Route<std::vector<VoiceRegion>> voice_regions();

// Applies the user's change to the entry as it is when the change is sent. A new entry begins empty.
Route<> set_overwrite(Snowflake channel, const PermissionOverwrite& before, const PermissionOverwrite& edited,
                      CheckedRights);
// Never sent: they only serve to find out whether such a request is on its way.
Call any_set_overwrite(Snowflake channel, Snowflake target);
Call any_sync(Snowflake channel);
PermissionOverwrite merged_overwrite(const PermissionOverwrite& before, const PermissionOverwrite& edited,
                                     const PermissionOverwrite& now);
Route<> remove_overwrite(Snowflake channel, Snowflake target, CheckedRights);
Route<json::Value> sync_overwrites(Snowflake channel, const Channel& category, CheckedRights);

struct ForumTagEdit {
  std::optional<Snowflake> id;  // none: a new one
  std::string name;
  EmojiChoice emoji;
  bool moderated = false;
  bool operator==(const ForumTagEdit&) const = default;
};
ForumTagEdit edit_of(const ForumTag&);
Route<json::Value> create_forum_tag(Snowflake channel, const ForumTagEdit&);
Route<json::Value> change_forum_tag(Snowflake channel, const ForumTagEdit& before, const ForumTagEdit& edited);
Route<> delete_forum_tag(Snowflake channel, Snowflake tag);

}
