#include "discord/routes/channel_settings.h"

#include "base/json/record.h"
#include "base/text/characters.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

constexpr json::Fields region_fields{
    json::nullable<&VoiceRegion::id>("id"),
    json::nullable<&VoiceRegion::name>("name"),
    json::nullable<&VoiceRegion::deprecated>("deprecated"),
};

Value fields_of(const EmojiChoice& emoji) {
  return object({{"emoji_id", emoji.id}, {"emoji_name", null_if_empty(emoji.name)}});
}

Value fields_of(const ChannelEdit& channel) {
  const EmojiChoice& reaction = channel.default_reaction_emoji;
  return object({{"name", channel.name},
                 {"topic", channel.topic},
                 {"rate_limit_per_user", channel.rate_limit_per_user},
                 {"nsfw", channel.nsfw},
                 {"flags", channel.flags},
                 {"bitrate", channel.bitrate},
                 {"user_limit", channel.user_limit},
                 {"rtc_region", null_if_empty(channel.rtc_region)},
                 {"default_thread_rate_limit_per_user", channel.default_thread_rate_limit_per_user},
                 {"default_auto_archive_duration", channel.default_auto_archive_duration},
                 {"default_forum_layout", channel.default_forum_layout},
                 {"default_sort_order", channel.default_sort_order},
                 {"default_tag_setting", channel.matches_all_tags ? "match_all" : "match_some"},
                 {"default_reaction_emoji", reaction.empty() ? Value() : fields_of(reaction)}});
}

Value fields_of(const PermissionOverwrite& overwrite) {
  return object({{"id", overwrite.id},
                 {"type", int(overwrite.for_member)},
                 {"allow", std::to_string(overwrite.allow.bits)},
                 {"deny", std::to_string(overwrite.deny.bits)}});
}

}

ChannelEdit edit_of(const Channel& channel) {
  const DefaultReaction reaction = channel.default_reaction_emoji.value_or(DefaultReaction{});
  return {.name = channel.name,
          .topic = channel.topic.value_or(""),
          .rate_limit_per_user = channel.rate_limit_per_user,
          .nsfw = channel.nsfw,
          .flags = channel.flags,
          .bitrate = channel.bitrate.value_or(0),
          .user_limit = channel.user_limit,
          .default_thread_rate_limit_per_user = channel.default_thread_rate_limit_per_user,
          .default_auto_archive_duration = channel.default_auto_archive_duration.value_or(USUAL_ARCHIVE_MINUTES),
          .default_forum_layout = channel.default_forum_layout.value_or(0),
          .default_sort_order = channel.default_sort_order.value_or(0),
          .matches_all_tags = channel.default_tag_setting == "match_all",
          .default_reaction_emoji = {reaction.emoji_id, reaction.emoji_name}};
}

Route<json::Value> modify_channel(Snowflake channel, const ChannelEdit& saved, const ChannelEdit& edited) {
  Value changes = changed_fields(fields_of(saved), fields_of(edited));
  if (changes.has("name")) changes.set("name", text::trim(edited.name));
  if (changes.has("topic")) changes.set("topic", text::trim(edited.topic));
  return {Patch, path("/channels/{}", channel), std::move(changes)};
}

bool read(json::Reader& reader, VoiceRegion& region) {
  return region_fields.read(reader, region, "VoiceRegion");
}

Route<std::vector<VoiceRegion>> voice_regions() {
  return {Get, path("/voice/regions")};
}

Route<> set_overwrite(Snowflake channel, const PermissionOverwrite& overwrite) {
  return {Put, path("/channels/{}/permissions/{}", channel, overwrite.id), fields_of(overwrite)};
}

Route<> remove_overwrite(Snowflake channel, Snowflake target) {
  return {Delete, path("/channels/{}/permissions/{}", channel, target)};
}

Route<json::Value> replace_overwrites(Snowflake channel, const std::vector<PermissionOverwrite>& overwrites) {
  Value all = list();
  for (const PermissionOverwrite& overwrite : overwrites) all.push(fields_of(overwrite));
  return {Patch, path("/channels/{}", channel), object({{"permission_overwrites", std::move(all)}})};
}

Route<json::Value> save_forum_tag(Snowflake channel, const ForumTagEdit& tag) {
  Value body = fields_of(tag.emoji);
  body.set("name", text::trim(tag.name));
  body.set("moderated", tag.moderated);
  if (!tag.id) return {Post, path("/channels/{}/tags", channel), std::move(body)};
  return {Put, path("/channels/{}/tags/{}", channel, *tag.id), std::move(body)};
}

Route<> delete_forum_tag(Snowflake channel, Snowflake tag) {
  return {Delete, path("/channels/{}/tags/{}", channel, tag)};
}

}
